import { create } from 'zustand';
import { HeldInput } from './holdKeys';

interface FocusRequest {
  /** Null while the tab is only being opened. */
  tabId: string | null;
  /** What was typed since. The tab gets it even when the user has gone elsewhere. */
  input: HeldInput;
}

/** The tabs that are to take the keyboard, or what was typed for them, as soon as they show. */
export const useTabFocusStore = create<{ requests: readonly FocusRequest[] }>()(() => ({ requests: [] }));
/** The one that the keyboard waits for. */
let current: FocusRequest | undefined;

const keepRequests = (isKept: (request: FocusRequest) => boolean): void =>
  useTabFocusStore.setState(({ requests }) => ({ requests: requests.filter(isKept) }));

/** Whoever clicks somewhere else before the tab shows goes on there. */
function goElsewhere(): void {
  current?.input.end();
  current = undefined;
  keepRequests(({ input }) => !input.isEmpty);
}

/** Gives a tab the keyboard as soon as it shows, with all that is typed until then. Null leaves it where it is. */
export function focusTabContent(tab: string | Promise<string | undefined> | null): void {
  goElsewhere();
  if (tab === null) return;
  const request: FocusRequest = { tabId: typeof tab === 'string' ? tab : null, input: new HeldInput() };
  current = request;
  useTabFocusStore.setState(({ requests }) => ({ requests: [...requests, request] }));
  window.addEventListener('pointerdown', goElsewhere, { capture: true, once: true });
  if (typeof tab === 'string') return;
  const settle = (tabId?: string) => {
    request.tabId = tabId ?? null;
    if (!tabId && current === request) goElsewhere();
    keepRequests((kept) => kept !== request || tabId !== undefined);
  };
  tab.then(settle, () => settle());
}

/** For the content of a tab that was asked to take the keyboard, now that it shows. */
export async function enterTab(tabId: string, takeFocus: () => void): Promise<void> {
  const entered = useTabFocusStore.getState().requests.filter((request) => request.tabId === tabId);
  const isLeft = !entered.some((request) => request === current);
  const elsewhere = isLeft ? document.activeElement : null;
  if (!isLeft) goElsewhere();
  keepRequests((request) => request.tabId !== tabId);
  takeFocus();
  for (const { input } of entered) await input.release();
  if (elsewhere instanceof HTMLElement && elsewhere !== document.body)
    elsewhere.focus({ preventScroll: true });
}

/** Sent to the field that is to take a tab's focus. Who knows a better place in it prevents the default. */
export const TAKE_FOCUS = 'take-focus';
