const MARGIN = '600px';
const waiting = new Map<Element, Set<() => void>>();
let observer: IntersectionObserver | undefined;
let scrollerObserver: IntersectionObserver | undefined;

function notify(entries: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting } of entries) {
    if (!isIntersecting) {
      const scroller = target.closest('.pelmor-scroller');
      scrollerObserver ??= new IntersectionObserver(followScrollers);
      if (scroller) scrollerObserver.observe(scroller);
      continue;
    }
    const listeners = waiting.get(target) ?? [];
    waiting.delete(target);
    observer?.unobserve(target);
    for (const listener of listeners) listener();
  }
}

/** Every observed element costs every frame, so the blocks of hidden tabs would slow down typing. */
function followScrollers(entries: IntersectionObserverEntry[]): void {
  for (const { target: scroller, isIntersecting } of entries) {
    if (!scroller.isConnected) scrollerObserver?.unobserve(scroller);
    for (const element of waiting.keys()) {
      if (!scroller.contains(element)) continue;
      if (isIntersecting || !scroller.isConnected) observer?.observe(element);
      else observer?.unobserve(element);
    }
  }
}

/** Calls back once, when an element comes within 600 px of what shows. Gives back what stops the waiting. */
export function whenNearViewport(element: Element, listener: () => void): () => void {
  // `rootMargin` alone ends at the edge of the editor's own scroller.
  const options = { rootMargin: MARGIN, scrollMargin: MARGIN };
  observer ??= new IntersectionObserver(notify, options);
  const listeners = waiting.get(element) ?? new Set();
  waiting.set(element, listeners.add(listener));
  observer.observe(element);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0 || waiting.get(element) !== listeners) return;
    waiting.delete(element);
    observer?.unobserve(element);
  };
}
