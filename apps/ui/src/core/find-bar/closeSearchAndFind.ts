/*
 * Closes both searches through getState, so that code outside a component can call it.
 */
import { useFindReplaceStore } from './useFindReplaceStore';
import { useSearchPanelStore } from './useSearchPanelStore';

export function closeSearchAndFind(): void {
  useSearchPanelStore.getState().setIsSearching(false);
  useFindReplaceStore.getState().setIsOpen(false);
}
