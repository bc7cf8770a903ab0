/*
 * Offers the changelog as a tab type, whose screen is imported only once `screen` asks for it.
 */
import { preloadable } from '@pelmor/sdk/ui';
import { ScrollText } from 'lucide-react';
import type { Feature } from '../feature/Feature';
import type { TabScreenProps } from '../tabs/tabTypes';

const screen = preloadable<TabScreenProps>(async () => ({
  default: (await import('./ChangelogTab')).ChangelogTab,
}));

export const changelogFeature = {
  tabTypes: { changelog: { title: 'Changelog', icon: ScrollText, screen } },
} satisfies Feature;
