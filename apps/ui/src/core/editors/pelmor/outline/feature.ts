/*
 * Places the outline's button among the main panel's actions and its column beside the content.
 */
import type { Feature } from '../../../feature/Feature';
import { BlockOverviewColumn, BlockOverviewToggle } from './BlockOverviewColumn';

export const outlineFeature = {
  items: [
    { slot: 'mainPanelActions', View: BlockOverviewToggle },
    { slot: 'mainPanelAside', View: BlockOverviewColumn },
  ],
} satisfies Feature;
