import { useEffect } from 'react';
import { isHeldBack } from '../focus/holdKeys';
import { focusPlace } from './command';
import { commands } from './commands';
import { matchesShortcut } from './keyboardShortcuts';
import { runCommand } from './runCommand';

/** The window's one listener for the keys of all commands. */
export function useCommandKeys(): void {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      // On some systems AltGr, which types letters, counts as Ctrl+Alt.
      if (event.repeat || event.defaultPrevented || event.getModifierState('AltGraph')) return;
      const place = focusPlace(event.target);
      const command = commands.find(
        ({ shortcut, keyWorksIn, keyLeftTo, condition }) =>
          shortcut &&
          matchesShortcut(shortcut, event) &&
          (place === 'page' || keyWorksIn?.includes(place)) &&
          !(keyLeftTo && event.target instanceof Element && event.target.matches(keyLeftTo)) &&
          condition?.() !== false,
      );
      if (!command || isHeldBack(command.keyWorksIn?.includes('terminal') === true)) return;
      event.preventDefault();
      event.stopPropagation();
      void runCommand(command);
    };
    window.addEventListener('keydown', press, { capture: true });
    return () => window.removeEventListener('keydown', press, { capture: true });
  }, []);
}
