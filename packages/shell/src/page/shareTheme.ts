import type { CoreConnection } from './CoreConnection';

/** Windows of the shell's own look like the page that the user last coloured. */
export function shareTheme(connection: CoreConnection): void {
  const root = document.documentElement;
  let last = '';
  const tell = () => {
    const { colorScheme } = getComputedStyle(root);
    const theme = `${root.style.cssText} color-scheme: ${colorScheme};`;
    if (theme !== last && root.style.length > 0) connection.send('shell:theme', [theme]);
    last = theme;
  };
  new MutationObserver(tell).observe(root, { attributeFilter: ['style', 'data-theme-type'] });
  tell();
}
