import { useEffect } from 'react';
import { matchesShortcut } from '../commands/keyboardShortcuts';
import { boundBridge } from '../project/boundBridge';
import { targetsOf } from './showFileMenu';
import { isTypingName, useExplorerStore } from './useExplorerStore';

/** Text has this key for itself, and a dialog is about something else. */
const isElsewhere = (focused: Element | null): boolean =>
  focused !== null &&
  ((focused instanceof HTMLElement && focused.isContentEditable) ||
    focused.closest('input, textarea, [role=dialog], [role=alertdialog], [role=menu]') !== null);

/** Offers to delete the selected files, wherever in the window the key is pressed. */
export function useDeleteKey(): void {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const { selected, focused, root } = useExplorerStore.getState();
      if (
        !matchesShortcut('DeleteFile', event) ||
        event.defaultPrevented ||
        isTypingName() ||
        isElsewhere(document.activeElement)
      )
        return;
      const paths = selected.length > 0 ? selected : focused ? [focused] : [];
      const targets = targetsOf(paths.filter((path) => path !== root?.path));
      if (targets.length === 0) return;
      event.preventDefault();
      void boundBridge().files.deleteItems(targets);
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, []);
}
