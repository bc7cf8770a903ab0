import type { CoreConnection } from './CoreConnection';

/** Windows of the shell's own look like the page that the user last coloured. */
export function shareTheme(connection: CoreConnection): void {
  const root = document.documentElement;
  let last = '';
  let waits = false;
  const tell = () => {
    waits = false;
    const { colorScheme } = getComputedStyle(root);
    const theme = `${root.style.cssText} color-scheme: ${colorScheme};`;
    if (theme !== last && root.style.length > 0) connection.send('shell:theme', [theme]);
    last = theme;
  };
  // Reading a computed style lays the page out, which its start has no time for.
  const tellSoon = () => {
    if (!waits) requestIdleCallback(tell);
    waits = true;
  };
  new MutationObserver(tellSoon).observe(root, { attributeFilter: ['style', 'data-theme-type'] });
  tellSoon();
}
