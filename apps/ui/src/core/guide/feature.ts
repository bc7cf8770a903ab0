/*
 * Offers the tab type `guide` with its title and icon; its screen comes from a dynamic import of
 * `GuideTab`.
 */
import { preloadable } from '@pelmor/sdk/ui';
import { BookOpen } from 'lucide-react';
import type { Feature } from '../feature/Feature';
import type { TabScreenProps } from '../tabs/tabTypes';

const screen = preloadable<TabScreenProps>(() => import('./GuideTab'));

export const guideFeature = {
  tabTypes: { guide: { title: 'Using Pelmor', icon: BookOpen, screen } },
} satisfies Feature;
