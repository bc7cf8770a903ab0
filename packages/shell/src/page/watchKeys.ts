import { matchesAccelerator, type PressedKey } from '../accelerators';
import type { KeyPushes } from '../index';
import type { CoreConnection } from './CoreConnection';
import { openApplicationMenu } from './menus/applicationMenu';
import { uppermostSurface } from './surface/surfaces';

/** What the browser would do with keys that nobody else wanted: none of it belongs in this window. */
const BROWSER_KEYS = [
  ...['D', 'E', 'F', 'G', 'H', 'J', 'K', 'L', 'N', 'O', 'P', 'R', 'S', 'T', 'U', 'W', '0', 'Plus', '=', '-'],
  ...['1', '2', '3', '4', '5', '6', '7', '8', '9', 'Tab', 'F4', 'F5', 'PageUp', 'PageDown', 'Shift+Tab'],
  ...['B', 'C', 'D', 'G', 'I', 'J', 'M', 'N', 'O', 'P', 'R', 'S', 'T', 'W', 'Delete'].map(
    (key) => `Shift+${key}`,
  ),
]
  .map((key) => `CmdOrCtrl+${key}`)
  .concat('F1', 'F3', 'Shift+F3', 'F5', 'Shift+F5', 'F6', 'Shift+F6', 'F7', 'F11', 'F12', 'Shift+Escape')
  .concat('Alt+Left', 'Alt+Right', 'Alt+ArrowLeft', 'Alt+ArrowRight', 'Alt+Home', 'Alt+D', 'Alt+E', 'Alt+F')
  .concat('Alt+Shift+P', 'BrowserRefresh', 'Shift+BrowserRefresh', 'Ctrl+BrowserRefresh');

/** 0, plus and minus, also of the number pad. The browser zooms by these codes, whatever the key types with Shift. */
const ZOOM_KEY_CODES = [48, 96, 107, 109, 187, 189];

const describe = (event: KeyboardEvent): PressedKey => ({
  key: event.key,
  code: event.code,
  meta: event.metaKey,
  control: event.ctrlKey,
  shift: event.shiftKey,
  alt: event.altKey,
});

/** An element with a use for keys of the window names them: `data-keeps-keys="CmdOrCtrl+S CmdOrCtrl+O"`. */
const keptKeys = (target: EventTarget | null): string[] =>
  (target instanceof Element &&
    target.closest('[data-keeps-keys]')?.getAttribute('data-keeps-keys')?.split(' ')) ||
  [];

/** Calls nobody else's handler, and the browser does nothing either. */
function take(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/**
 * Lets the page's own handlers have the key and only then keeps the browser from it: they leave alone what
 * was already prevented, and may stop the event before it gets back here.
 */
function keepFromBrowser(event: KeyboardEvent): void {
  for (const name of ['stopPropagation', 'stopImmediatePropagation'] as const) {
    event[name] = () => {
      event.preventDefault();
      Event.prototype[name].call(event);
    };
  }
  addEventListener('keydown', () => event.preventDefault(), { once: true });
}

export function watchKeys(connection: CoreConnection): void {
  const isMac = connection.platform === 'darwin';
  let taken: string[] = [];
  let pushes: [accelerator: string, push: KeyPushes[string]][] = [];
  let menuKeys: string[] = [];
  let altAlone = false;
  const isBrowserKey = (event: KeyboardEvent) =>
    BROWSER_KEYS.some((key) => matchesAccelerator(key, describe(event), isMac)) ||
    ((isMac ? event.metaKey : event.ctrlKey) && !event.altKey && ZOOM_KEY_CODES.includes(event.keyCode));
  connection.on('shell:keys', (keys: string[], pushedBy: KeyPushes) => {
    taken = keys;
    pushes = Object.entries(pushedBy);
  });
  connection.on('shell:menuKeys', (keys: string[]) => {
    menuKeys = keys;
  });

  const onDown = (event: KeyboardEvent) => {
    // What the page dispatches itself is for its own handlers.
    if (!event.isTrusted) return;
    altAlone = event.key === 'Alt' && !event.repeat && !event.ctrlKey && !event.shiftKey && !event.metaKey;
    const surface = uppermostSurface();
    if (surface) {
      if (event.key === 'Alt') event.preventDefault();
      if (isBrowserKey(event)) event.preventDefault();
      surface.onKey(event);
      // The page behind must not act on what is typed into a dialog.
      Event.prototype.stopImmediatePropagation.call(event);
      return;
    }
    if (event.isComposing || event.getModifierState('AltGraph')) return;
    const pressed = describe(event);
    const isPressed = (accelerator: string) => matchesAccelerator(accelerator, pressed, isMac);
    if (keptKeys(event.target).some(isPressed)) return keepFromBrowser(event);
    const [, push] = pushes.find(([accelerator]) => isPressed(accelerator)) ?? [];
    if (push) {
      const [channel, ...args] = push;
      take(event);
      if (!event.repeat) connection.deliver(channel, args);
      return;
    }
    if (taken.some(isPressed)) {
      take(event);
      if (!event.repeat) connection.send('shell:key', [pressed]);
      return;
    }
    const ofMenu = menuKeys.find(isPressed);
    if (ofMenu !== undefined) {
      take(event);
      if (!event.repeat) connection.send('shell:menuKey', [ofMenu]);
    } else if (event.key === 'F10' && !event.shiftKey && !isMac) {
      take(event);
      openApplicationMenu();
    } else if (isBrowserKey(event)) keepFromBrowser(event);
  };
  addEventListener('keydown', onDown, true);
  // Ctrl+wheel would zoom the browser.
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), {
    capture: true,
    passive: false,
  });
  addEventListener(
    'pointerdown',
    () => {
      altAlone = false;
    },
    true,
  );
  addEventListener(
    'keyup',
    (event) => {
      if (event.key !== 'Alt' || isMac) return;
      event.preventDefault();
      if (altAlone && !uppermostSurface()) openApplicationMenu();
      altAlone = false;
    },
    true,
  );
}
