/*
 * Draws a menu with its submenus as popovers and resolves with what was chosen. The open menus lie
 * side by side in one layer, and `levels` is their stack: hover, click and keys push onto it or
 * cut it back. Keys act on the deepest menu that holds the focus, and choosing by key goes through
 * the item's own click. Whatever ends the menu passes through `finish`, which takes the listeners
 * away and settles the promise.
 */
import type { MenuEntry } from '../../wire';
import { element, icon } from '../surface/element';
import { showSurface } from '../surface/surfaces';

export interface MenuPlace {
  x: number;
  y: number;
  /** The width of what the menu belongs to, beside which there may be more room. */
  beside?: number;
}

/**
 * Disabled items are left out here, so arrows, letters and Home or End pass over them. Submenus
 * are siblings in the layer, so their items are not found.
 */
const itemsOf = (menu: HTMLElement): HTMLElement[] =>
  [...menu.querySelectorAll<HTMLElement>('[role=menuitem]')].filter((item) => item.ariaDisabled !== 'true');

/** Resolves with the id of the chosen item, or null. */
export function showMenu(
  entries: MenuEntry[],
  place: MenuPlace,
  signal: AbortSignal,
): Promise<number | null> {
  return new Promise((resolve) => {
    // Index 0 is the first menu, and each further one was opened by an item of the menu before it.
    const levels: { menu: HTMLElement; opener?: HTMLElement }[] = [];
    const layer = element('div');

    // May be reached twice, as by an abort after a choice: the promise keeps its first result.
    const finish = (choice: number | null) => {
      remove();
      removeEventListener('pointerdown', onPress, true);
      removeEventListener('blur', onBlur);
      resolve(choice);
    };
    const onPress = (event: Event) => {
      if (event.composedPath().includes(layer)) return;
      // The press that closes the menu is swallowed in the capture phase, before the elements
      // below can act on it.
      event.preventDefault();
      event.stopImmediatePropagation();
      finish(null);
    };
    const onBlur = () => finish(null);

    const closeFrom = (level: number) => {
      // `splice` cuts the stack and returns what it cut: `closeFrom(1)` leaves just the first
      // menu.
      for (const { menu, opener } of levels.splice(level)) {
        menu.remove();
        if (opener) opener.ariaExpanded = 'false';
      }
    };

    const openMenu = (shown: MenuEntry[], at: MenuPlace, opener?: HTMLElement) => {
      const level = levels.length;
      const menu = element('div', { role: 'menu', className: 'menu', tabIndex: -1, popover: 'manual' });
      menu.append(...shown.map((entry) => drawItem(entry, level)));
      menu.oncontextmenu = (event) => event.preventDefault();
      layer.append(menu);
      levels.push(opener ? { menu, opener } : { menu });
      // A popover has no size until it is shown, so it is measured and moved only afterwards.
      menu.showPopover();
      moveIntoView(menu, at);
      return menu;
    };

    const drawItem = (entry: MenuEntry, level: number): HTMLElement => {
      if (entry.separator) return element('div', { role: 'separator' });
      const label = element('span', { className: 'label' }, entry.label);
      // The style sheet sets this text from right to left to cut it at its start; the
      // left-to-right mark keeps a leading slash in its place.
      if (entry.sublabel) label.append(element('span', { className: 'sublabel' }, `\u200e${entry.sublabel}`));
      const item = element('div', { role: 'menuitem', tabIndex: -1, title: entry.tooltip ?? '' }, label);
      if (entry.accelerator) item.append(element('kbd', {}, entry.accelerator));
      if (!entry.enabled) item.ariaDisabled = 'true';
      const { submenu } = entry;
      if (submenu) {
        item.append(icon('M6 3.5L10.5 8L6 12.5'));
        item.ariaHasPopup = 'menu';
        item.ariaExpanded = 'false';
      }
      const openSubmenu = () => {
        if (!submenu || item.ariaExpanded === 'true') return levels[level + 1]?.menu;
        closeFrom(level + 1);
        item.ariaExpanded = 'true';
        const { right, top, width } = item.getBoundingClientRect();
        // The 5 pixels are the menu's border of 1 and padding of 4, so that its first item is
        // level with the opener.
        return openMenu(submenu, { x: right, y: top - 5, beside: width }, item);
      };
      item.onpointermove = () => {
        if (item.matches(':focus') || !entry.enabled) return;
        item.focus();
        closeFrom(level + 1);
        openSubmenu();
      };
      item.onclick = () => {
        if (!entry.enabled) return;
        const opened = openSubmenu();
        if (submenu) (opened && itemsOf(opened)[0])?.focus();
        else finish(entry.id);
      };
      return item;
    };

    const onKey = (event: KeyboardEvent) => {
      event.preventDefault();
      // The focus is in the deepest menu, or on the item that opened it.
      const focusedAt = Math.max(
        0,
        levels.findLastIndex(({ menu }) => menu.matches(':focus-within')),
      );
      const items = itemsOf(levels[focusedAt]?.menu ?? layer);
      const index = items.findIndex((item) => item.matches(':focus'));
      // With no item focused, `index` is -1: Down gives (-1 + 1 + 4) % 4 = 0, the first of four,
      // and Up steps by 0 to give 3, the last.
      const step = (by: number) => {
        closeFrom(focusedAt + 1);
        items[(index + by + items.length) % items.length]?.focus();
      };
      if (event.key === 'ArrowDown') step(1);
      else if (event.key === 'ArrowUp') step(index < 0 ? 0 : -1);
      else if (event.key === 'Home') items[0]?.focus();
      else if (event.key === 'End') items.at(-1)?.focus();
      else if (event.key === 'Escape' || event.key === 'ArrowLeft') {
        const opener = levels[focusedAt]?.opener;
        // The first menu stays: Left closes at most its submenus, while Escape there ends the
        // whole menu.
        closeFrom(Math.max(1, focusedAt));
        if (opener) opener.focus();
        else if (event.key === 'Escape') finish(null);
      } else if (event.key === 'ArrowRight') {
        if (items[index]?.ariaHasPopup) items[index]?.click();
      } else if (event.key === 'Enter' || event.key === ' ') items[index]?.click();
      else if (event.key === 'Tab' || event.key === 'F10' || event.key === 'Alt') finish(null);
      else if (event.key.length === 1) chooseByLetter(items, index, event.key);
    };

    const remove = showSurface({ root: layer, onKey });
    addEventListener('pointerdown', onPress, true);
    addEventListener('blur', onBlur);
    layer.closest('dialog')?.addEventListener('close', onBlur, { once: true });
    signal.addEventListener('abort', () => finish(null), { once: true });
    openMenu(entries, place).focus();
  });
}

/** The only item of a letter is chosen at once; several take turns. */
function chooseByLetter(items: HTMLElement[], focused: number, letter: string): void {
  // Starts behind the focused item and ends with it: with four items and the focus on 1, the order
  // is 2, 3, 0, 1.
  const inTurn = [...items.slice(focused + 1), ...items.slice(0, focused + 1)];
  const matching = inTurn.filter(({ textContent }) =>
    textContent?.toLowerCase().startsWith(letter.toLowerCase()),
  );
  matching[0]?.focus();
  if (matching.length === 1) matching[0]?.click();
}

function moveIntoView(menu: HTMLElement, { x, y, beside = 0 }: MenuPlace): void {
  const { width, height } = menu.getBoundingClientRect();
  const fitsRight = x + width <= innerWidth - 4;
  // Without room on the right the menu goes to the other side of its opener. In a window 1000
  // wide, a menu of 200 at x 900 beside an item of 180 gets 900 - 200 - 180 = 520, and ends where
  // the item begins.
  const left = fitsRight ? x : x - width - beside;
  menu.style.left = `${Math.max(4, Math.min(left, innerWidth - width - 4))}px`;
  menu.style.top = `${Math.max(4, Math.min(y, innerHeight - height - 4))}px`;
}
