// Dialogs and menus stand above the page in a root of their own, so that neither's styles reach the other.
import { styles } from './styles';

export interface Surface {
  readonly root: HTMLElement;
  /** Every key while this surface is the uppermost; what it leaves alone keeps its ordinary meaning. */
  onKey(event: KeyboardEvent): void;
}

const open: Surface[] = [];
let root: ShadowRoot | null = null;

function shadowRoot(): ShadowRoot {
  if (root) return root;
  const host = document.createElement('div');
  host.dataset.shell = '';
  document.documentElement.append(host);
  root = host.attachShadow({ mode: 'open' });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(styles);
  root.adoptedStyleSheets = [sheet];
  // The page closes its own dialogs on presses and focus "outside" them; ours are no business of theirs.
  for (const name of ['pointerdown', 'mousedown', 'touchstart', 'focusin', 'focusout', 'click']) {
    host.addEventListener(name, (event) => event.stopPropagation());
  }
  return root;
}

/** A longer list scrolls. */
const MOST_HEIGHT = 600;
let fitWindow: ((height: number) => void) | null = null;

/** For a window that holds nothing else: it takes the title of its dialog, and the height of its text. */
export function fillWindow(fit: (height: number) => void): void {
  fitWindow = fit;
  shadowRoot().host.classList.add('alone');
}

function fitTo({ root: dialog }: Surface): void {
  if (!fitWindow || open.length > 1) return;
  document.title = dialog.ariaLabel ?? document.title;
  if (!dialog.matches('.message')) return;
  requestAnimationFrame(() => {
    // Its details would scroll in a lower window, and then don't count.
    dialog.style.height = 'max-content';
    fitWindow?.(Math.min(dialog.offsetHeight, MOST_HEIGHT));
    dialog.style.height = '';
  });
}

/** Shows a surface above all others; gives back what takes it away and returns the focus. */
export function showSurface(surface: Surface): () => void {
  const focused = shadowRoot().activeElement ?? document.activeElement;
  // Everything outside a modal dialog is inert, so a menu above one must be inside it.
  const modal = surface.root.matches('dialog')
    ? undefined
    : open.findLast(({ root }) => root.matches('dialog'));
  (modal?.root ?? shadowRoot()).append(surface.root);
  open.push(surface);
  fitTo(surface);
  return () => {
    const index = open.indexOf(surface);
    if (index < 0) return;
    open.splice(index, 1);
    surface.root.remove();
    if (focused instanceof HTMLElement && focused.isConnected) focused.focus({ preventScroll: true });
  };
}

export const uppermostSurface = (): Surface | undefined => open.at(-1);

/** Moves the focus among elements, around the ends. */
export function moveFocus(among: HTMLElement[], step: number): void {
  const active = root?.activeElement;
  const index = among.indexOf(active as HTMLElement);
  const next = index < 0 ? (step > 0 ? 0 : among.length - 1) : (index + step + among.length) % among.length;
  among[next]?.focus();
}
