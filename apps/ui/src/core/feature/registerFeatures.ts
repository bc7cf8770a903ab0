/*
 * Merges what the features offer into tables that other modules import, changing these in place so
 * that existing references see the additions.
 */
import { commands } from '../commands/commands';
import { relayCoreEvents } from '../events/relayCoreEvents';
import { sidebarTabTypes } from '../sidebar/sidebarTabTypes';
import { addSlotItems } from '../slots/Slot';
import { documentViews } from '../tabs/documentViews';
import { tabTypes } from '../tabs/tabTypes';
import type { Feature } from './Feature';

/** Fills the frame's tables. */
export function registerFeatures(features: readonly Feature[]): void {
  for (const feature of features) {
    commands.push(...(feature.commands ?? []));
    // For the same tab type, the later feature wins.
    Object.assign(tabTypes, feature.tabTypes);
    Object.assign(sidebarTabTypes, feature.sidebarViews);
    addSlotItems(feature.items ?? []);
    documentViews.editors.push(...(feature.editors ?? []));
    documentViews.usePreview = feature.usePreview ?? documentViews.usePreview;
  }
  // Called once, after the loop, with the reactions of all features together.
  relayCoreEvents(features.flatMap(({ coreEvents }) => coreEvents ?? []));
}
