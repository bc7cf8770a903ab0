/*
 * Sets up the tab handlers for panels and contents, and the return of lost drafts.
 */
import { registerPanelTabHandlers } from './registerPanelTabHandlers';
import { registerTabContentHandlers } from './registerTabContentHandlers';
import { reopenLostDraftsAtStart } from './reopenLostDrafts';

export function registerTabs(): void {
  registerPanelTabHandlers();
  registerTabContentHandlers();
  reopenLostDraftsAtStart();
}
