/*
 * Plugs the tour into the app as one feature: commands, two views and a start hook. The views are
 * gated in layers: the store decides whether a tip or the card is wanted, and only then is the
 * project checked for being the playground. Tips, card and command code sit behind dynamic
 * imports, so this module stays light to load. Commands end in `tourActions`, which changes the
 * same store that these views read.
 */
import { preloadable } from '@pelmor/sdk/ui';
import { Lightbulb, ListChecks } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Feature } from '../feature/Feature';
import { followGettingStarted, useGettingStartedStore } from '../getting-started/useGettingStartedStore';
import { useIsPlaygroundProject } from './playground';
import { useTourProgressEvents } from './useTourProgressEvents';

const TourCoachTip = preloadable(() => import('./TourCoachTip'));
const GettingStartedCard = preloadable(() => import('./GettingStartedCard'));

// In another project, they would cover its documents.
const TipInPlayground = (): ReactNode => useIsPlaygroundProject() && <TourCoachTip />;
const CardInPlayground = (): ReactNode => useIsPlaygroundProject() && <GettingStartedCard />;
/**
 * The store is asked first, so the project check in `CardInPlayground` mounts, and runs its query,
 * only while the card is wanted.
 */
const Card = (): ReactNode => useGettingStartedStore((store) => store.visible) && <CardInPlayground />;

function Tour(): ReactNode {
  // Runs before the condition below, so progress is followed even with no tip open.
  useTourProgressEvents();
  return useGettingStartedStore((store) => store.tipStep !== null) && <TipInPlayground />;
}

const showChecklist = async () => (await import('./tourActions')).showGettingStartedChecklist();
const showTips = async () => (await import('./tourActions')).showTips();

export const tourFeature = {
  commands: [
    {
      name: 'showGettingStarted',
      label: 'Getting Started Checklist',
      icon: ListChecks,
      action: showChecklist,
    },
    { name: 'showTips', label: 'Show Next Tip', icon: Lightbulb, action: showTips },
    {
      name: 'getting-started',
      label: 'Show Getting started checklist',
      description: 'First steps with Pelmor, in the file explorer',
      icon: ListChecks,
      action: showChecklist,
    },
    {
      name: 'show-tips',
      label: 'Show next tip',
      description: 'How to do the next Getting started step',
      icon: Lightbulb,
      action: showTips,
    },
  ],
  items: [
    { slot: 'window', View: Tour },
    { slot: 'overMainPanel', View: Card },
  ],
  start: followGettingStarted,
} satisfies Feature;
