/*
 * Keeps the entries that the core sent last and shows them on request, returning the chosen id to
 * the core. Until `followApplicationMenu` has run and entries have come, opening does nothing.
 */
import type { MenuEntry } from '../../wire';
import type { CoreConnection } from '../CoreConnection';
import { uppermostSurface } from '../surface/surfaces';
import { showMenu } from './showMenu';

let menus: MenuEntry[] = [];
let connection: CoreConnection | null = null;

export function followApplicationMenu(connected: CoreConnection): void {
  connection = connected;
  connected.on('shell:applicationMenu', (entries: MenuEntry[]) => {
    menus = entries;
  });
}

/** Opens the application menu below the button that stands for it, or in the window's corner. */
export function openApplicationMenu(button?: Element | null): void {
  if (menus.length === 0 || uppermostSurface()) return;
  const { left, bottom } = button?.getBoundingClientRect() ?? { left: 4, bottom: 4 };
  void showMenu(menus, { x: left, y: bottom }, new AbortController().signal).then((choice) => {
    // Compared with null, since an id of 0 is a choice too.
    if (choice !== null) connection?.send('shell:menuChoice', [choice]);
  });
}
