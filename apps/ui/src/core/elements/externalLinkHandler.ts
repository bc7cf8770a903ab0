import { bridge } from '../bridge';

/** Opens an address in the system's browser, and leaves the page where it is. */
export const externalLinkHandler =
  (address: string) =>
  (event: { preventDefault: () => void }): void => {
    event.preventDefault();
    bridge.openExternal(address);
  };
