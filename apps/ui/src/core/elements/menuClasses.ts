/** The looks of menus that the page draws itself: dropdowns and context menus. */
export const menuClasses = {
  panel:
    'z-50 min-w-52 overflow-y-auto rounded border border-border bg-menu-bg p-1 shadow-lg shadow-ui-shadow no-drag',
  row: 'flex h-6 items-center gap-2 rounded px-2 outline-none data-disabled:opacity-45 data-highlighted:bg-menu-hover data-[state=open]:bg-menu-hover',
  separator: 'my-1 h-px bg-menu-separator',
};
