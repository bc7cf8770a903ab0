import { registerPanelTabHandlers } from './registerPanelTabHandlers';
import { registerTabContentHandlers } from './registerTabContentHandlers';

export function registerTabs(): void {
  registerPanelTabHandlers();
  registerTabContentHandlers();
}
