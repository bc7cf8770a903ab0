import { cachedProject } from '../cache/cachedProject';

/** Where the user was when they asked for something that comes later. */
export interface Place {
  readonly project: string | null;
  /** False once they have clicked, typed or gone elsewhere: then an answer selects and focuses nothing, and opens no field. */
  isUnchanged: () => boolean;
  /** For a tab about to show. False once they have gone on in its panel, or to a later tab there: then it stays behind. */
  claimPanel: (panelId: string) => boolean;
}

/** Whoever stops for so long has seen that the text is gone which they were typing into. */
const TYPING_PAUSE_MS = 700;
/** The page may have been busy for so long, and still have to take in the keys that were pressed meanwhile. */
const LONGEST_BUSY_MS = 5000;

let acts = 0;
/** The last act in each panel, or the last one that led to a tab there. */
const actsIn = new Map<string, number>();
/** When the last act was a key, and the tab that it went into. */
let typedAt = Number.NEGATIVE_INFINITY;
let typedInto: string | null = null;

/** For keys that the window takes before the page sees them. */
export function noteAct(): void {
  acts += 1;
}

function follow(event: Event): void {
  // What was typed for a tab before it showed comes from a script now, and leads away from no later one.
  if (!event.isTrusted) return;
  // Ctrl alone is nothing yet.
  if (event instanceof KeyboardEvent && event.getModifierState(event.key)) return;
  const target = event.target instanceof Element ? event.target : null;
  // What is done in a dialog, or in the shell's menus, belongs to the work that asks there.
  const isAnswer = target?.closest('[role=dialog], [role=alertdialog], [data-shell]');
  const panel = target?.closest('[data-panel=main], [data-panel=bottom]')?.getAttribute('data-panel');
  if (!isAnswer) acts += 1;
  if (!isAnswer && panel) actsIn.set(panel, acts);
  typedAt = !isAnswer && event.type === 'keydown' ? performance.now() : Number.NEGATIVE_INFINITY;
  typedInto = target?.closest('[data-tab-id]')?.getAttribute('data-tab-id') ?? null;
}

export function followActs(): void {
  // Behind the window's own listeners: keys that are held for a tab don't lead away from it.
  for (const type of ['keydown', 'pointerdown', 'paste', 'drop'])
    document.addEventListener(type, follow, { capture: true, passive: true });
}

/** To be called when the user acts, before anything is waited for. */
export function rememberPlace(): Place {
  const [act, project, focused] = [acts, cachedProject(), document.activeElement];
  return {
    project,
    isUnchanged() {
      const { activeElement, body } = document;
      // What had the focus may be gone, as a menu is, and has given it back.
      const hasFocusMoved = activeElement !== focused && activeElement !== body && focused?.isConnected;
      return acts === act && cachedProject() === project && !hasFocusMoved;
    },
    claimPanel(panelId) {
      if (act < (actsIn.get(panelId) ?? 0) || cachedProject() !== project) return false;
      actsIn.set(panelId, act);
      return true;
    },
  };
}

/**
 * For the focus of a text that is gone: the rest of a sentence that was begun there must not go into the next one. A new
 * editor of the same tab doesn't wait.
 */
export function onceTypingPauses(action: () => void, tabId?: string): void {
  const look = () => {
    const left = typedAt + TYPING_PAUSE_MS - performance.now();
    if (left > 0) setTimeout(look, left + 1);
    else action();
  };
  const isSameTab = tabId !== undefined && typedInto === tabId;
  if (isSameTab || performance.now() - typedAt > LONGEST_BUSY_MS) action();
  else setTimeout(look, 20);
}

let ofMenu: Place | undefined;

/** Before a menu is shown whose work the core does, and tells of by an event. */
export function rememberPlaceOfMenu(): void {
  ofMenu = rememberPlace();
}

/** For the handlers of those events. */
export const placeOfMenu = (): Place => ofMenu ?? rememberPlace();
