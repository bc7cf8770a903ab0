import type { CoreConnection } from './CoreConnection';

declare global {
  /** Set by the core when it has already asked whether the page may go. */
  var pelmorMayLeave: boolean | undefined;
}

/** Every end of the page is held back, so that the core can ask about unsaved work first. */
function holdCloseBack(): void {
  let reloads = false;
  // A document that reloads itself has decided already.
  window.navigation?.addEventListener('navigate', ({ navigationType }) => {
    reloads = navigationType === 'reload';
  });
  addEventListener('beforeunload', (event) => {
    if (!reloads && !globalThis.pelmorMayLeave) event.preventDefault();
  });
}

/** A link to elsewhere belongs in the user's own browser. */
function sendLinksOut(connection: CoreConnection): void {
  const isElsewhere = (address: string) => new URL(address, location.href).origin !== location.origin;
  const onClick = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href || event.defaultPrevented || !isElsewhere(link.href)) return;
    event.preventDefault();
    connection.send('shell:openExternal', [link.href]);
  };
  addEventListener('click', onClick);
  addEventListener('auxclick', onClick);
  window.open = (address) => {
    if (address && isElsewhere(String(address))) connection.send('shell:openExternal', [String(address)]);
    return null;
  };
  // A file dropped beside every target would replace the page.
  for (const name of ['dragover', 'drop'] as const) {
    addEventListener(name, (event) => {
      // Text that is dragged into a field keeps its ordinary way.
      if (event.dataTransfer?.types.includes('Files')) event.preventDefault();
    });
  }
}

export function guardPage(connection: CoreConnection): void {
  holdCloseBack();
  sendLinksOut(connection);
}
