import { type TabResponses, useResponseStore } from '../stores/responseStore';
import { runOf, useRunStore, WAITING_SHOWN_AFTER_MS } from '../stores/useRunStore';

/** Every new response draws all cards and opens its own, which would take most of the time of a long run. */
const DRAWN_EVERY_MS = 400;

interface ShownResponses {
  responses?: TabResponses;
  /** Whether the tab waits for the first response of a run, or for a plugin. */
  isLoading: boolean;
  /** The section that it waits for. */
  runningIndex?: number;
}

/** What the panel shows of a tab. It changes with `draw` only, or any other render would clear the old response early. */
export function followResponses(tabId: string) {
  /** The store empties the tab when it begins to wait, but the old response stays readable. */
  const read = (old?: TabResponses): ShownResponses => {
    const { responses, loadingTabs } = useResponseStore.getState();
    const { run, section, awaitedPlugin } = useRunStore.getState()[tabId] ?? {};
    const isFirst = loadingTabs.includes(tabId);
    if (!isFirst && !awaitedPlugin) return { responses: responses[tabId], isLoading: false };
    return {
      responses: isFirst ? old : responses[tabId],
      isLoading: true,
      runningIndex: section && run?.currentIndex(section.index),
    };
  };
  let shown = read();
  const update = () => {
    const latest = read(shown.responses);
    const names = ['responses', 'isLoading', 'runningIndex'] as const;
    if (names.some((name) => latest[name] !== shown[name])) shown = latest;
  };
  const subscribe = (listener: () => void) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let drawnAt = Number.NEGATIVE_INFINITY;
    const draw = () => {
      drawnAt = performance.now();
      update();
      listener();
    };
    const follow = () => {
      clearTimeout(timer);
      const nextDraw = runOf(tabId) ? drawnAt + DRAWN_EVERY_MS - performance.now() : 0;
      const delay = read().isLoading ? WAITING_SHOWN_AFTER_MS : nextDraw;
      if (delay > 0) timer = setTimeout(draw, delay);
      else draw();
    };
    const stops = [
      useResponseStore.subscribe(
        ({ responses, loadingTabs }, before) =>
          (responses[tabId] !== before.responses[tabId] ||
            loadingTabs.includes(tabId) !== before.loadingTabs.includes(tabId)) &&
          follow(),
      ),
      useRunStore.subscribe(
        ({ [tabId]: now }, { [tabId]: before }) =>
          (now?.run !== before?.run || now?.awaitedPlugin !== before?.awaitedPlugin) && follow(),
      ),
    ];
    update();
    return () => {
      clearTimeout(timer);
      for (const stop of stops) stop();
    };
  };
  return { subscribe, getShown: () => shown };
}
