/*
 * Sends menus to pages as plain entries and carries out what is chosen there. An entry's id is the
 * item's position in the flattened menu, so an answer is resolved by flattening the same items
 * again. The application menu and its keys go to a window when it says hello, and to all windows
 * when the menu is set; choices and keys come back as messages. A popup is a question instead,
 * whose answer is the id.
 */
import { showAccelerator } from '../accelerators';
import type { MenuItem, MenuRole, ShellMenus, ShellWindow } from '../index';
import type { MenuEntry } from '../wire';
import type { ChromiumWindow } from './ChromiumWindow';
import type { Questions } from './Questions';
import type { WindowRegistry } from './WindowRegistry';

const isMac = process.platform === 'darwin';

/** What the page's editors know how to do; the browser gives them these keys itself. */
const EDITING = ['undo', 'redo', 'cut', 'copy', 'paste', 'pasteAndMatchStyle', 'selectAll'] as const;
type Editing = (typeof EDITING)[number];
const isEditing = (role: MenuRole): role is Editing => EDITING.some((known) => known === role);

/** Only an application with a menu bar of the system's own can do these. */
const SYSTEM_ONLY: MenuRole[] = ['services', 'hideOthers', 'unhide'];

export class Menus implements ShellMenus {
  private applicationMenu: MenuItem[] = [];

  constructor(
    private readonly windows: WindowRegistry,
    private readonly questions: Questions,
    private readonly quit: () => void,
  ) {
    windows.onMessage('hello', (window) => this.tell(window));
    // An id outside the menu finds undefined, which run ignores.
    windows.onMessage('menuChoice', (window, id) =>
      this.run(flatten(this.applicationMenu)[id as number], window),
    );
    windows.onMessage('menuKey', (window, accelerator) => {
      // Compared in the form that tell sent under menuKeys, not in the form drawn for reading. Of
      // two items with the same key, the first in menu order runs.
      const bound = this.bound().find((item) => item.accelerator === accelerator);
      this.run(bound, window);
    });
  }

  setApplicationMenu(menus: MenuItem[]): void {
    this.applicationMenu = menus;
    for (const window of this.windows.all()) this.tell(window);
  }

  async popup(items: MenuItem[], window: ShellWindow, position?: { x: number; y: number }): Promise<void> {
    const parent = window as ChromiumWindow;
    const choice = await this.questions.ask(parent, {
      kind: 'menu',
      entries: drawn(items, flatten(items)),
      ...(position && { position }),
    });
    // A popup closed without a choice gives no number, and nothing runs.
    if (typeof choice === 'number') this.run(flatten(items)[choice], parent);
  }

  /** Items whose keys are the menu's own business. */
  private bound(): MenuItem[] {
    return flatten(this.applicationMenu).filter(
      ({ accelerator, displayOnly, role, enabled }) =>
        accelerator && !displayOnly && enabled !== false && !(role && isEditing(role)),
    );
  }

  private tell({ page }: ChromiumWindow): void {
    page.send('shell:applicationMenu', drawn(this.applicationMenu, flatten(this.applicationMenu)));
    page.send(
      'shell:menuKeys',
      this.bound().map(({ accelerator }) => accelerator),
    );
  }

  private run(item: MenuItem | undefined, window: ChromiumWindow): void {
    // Checked again here, since a page's message can name an item that is disabled.
    if (!item || item.enabled === false) return;
    // An item with both a role and an action does both, the role first.
    if (item.role) this.runRole(item.role, window);
    item.action?.(window);
  }

  /**
   * A role without a branch here does nothing by itself; the item's action still runs.
   */
  private runRole(role: MenuRole, window: ChromiumWindow): void {
    if (isEditing(role)) window.page.edit(role);
    else if (role === 'quit') this.quit();
    else if (role === 'reload') window.page.reload();
    else if (role === 'resetZoom') window.page.setZoomLevel(0);
    else if (role === 'toggleFullScreen') window.setFullScreen(!window.isFullScreen());
    else if (role === 'minimize') window.minimize();
    else if (role === 'zoom') window.isMaximized() ? window.unmaximize() : window.maximize();
    else if (role === 'hide') for (const open of this.windows.all()) open.minimize();
    else if (role === 'front') for (const open of this.windows.all()) open.focus();
  }
}

/**
 * Each item comes before its submenu: File with Open and Quit, then Edit, gives 0, 1, 2 and 3.
 * Separators count too.
 */
const flatten = (items: MenuItem[]): MenuItem[] =>
  items.flatMap((item) => [item, ...flatten(item.submenu ?? [])]);

/** An item's id is its place among all items of its menu. */
function drawn(items: MenuItem[], all: MenuItem[]): MenuEntry[] {
  // Ids are looked up in the whole menu by identity, so items left out here don't shift those
  // behind them, and all must hold the very same objects as items. Roles are filtered before
  // separators: if only a system item stood between two separators, they are now neighbours and
  // the second goes. A separator at the start goes too.
  return items
    .filter(({ role }) => !role || !SYSTEM_ONLY.includes(role))
    .map((item) => ({
      id: all.indexOf(item),
      label: item.label ?? '',
      enabled: item.enabled !== false,
      ...(item.type === 'separator' && { separator: true }),
      ...(item.sublabel && { sublabel: item.sublabel }),
      ...(item.tooltip && { tooltip: item.tooltip }),
      ...(item.accelerator && { accelerator: showAccelerator(item.accelerator, isMac) }),
      ...(item.submenu && { submenu: drawn(item.submenu, all) }),
    }))
    .filter(({ separator }, index, entries) => !separator || (index > 0 && !entries[index - 1]?.separator));
}
