const IDLE_AFTER_MS = 30_000;
/** A page with a few documents stays below it, and has little garbage to give back. */
const LARGE_HEAP = 64 * 1024 * 1024;

function collectLargeHeap(): void {
  const { memory } = performance as { memory?: { usedJSHeapSize: number } };
  const { gc } = globalThis as { gc?: () => void };
  if ((memory?.usedJSHeapSize ?? 0) > LARGE_HEAP) gc?.();
}

/** Collects garbage once the user has paused: a closed tab's large file or response would stay until the heap grows. */
export function freeMemoryWhenIdle(): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const postpone = () => {
    clearTimeout(timer);
    timer = setTimeout(collectLargeHeap, IDLE_AFTER_MS);
  };
  for (const type of ['keydown', 'pointerdown', 'wheel'])
    addEventListener(type, postpone, { capture: true, passive: true });
}
