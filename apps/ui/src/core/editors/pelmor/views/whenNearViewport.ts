const MARGIN = '600px';
const waiting = new Map<Element, Set<() => void>>();
let observer: IntersectionObserver | undefined;

function tell(entries: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting } of entries) {
    if (!isIntersecting) continue;
    const listeners = waiting.get(target) ?? [];
    waiting.delete(target);
    observer?.unobserve(target);
    for (const listener of listeners) listener();
  }
}

/** Calls back once, when an element comes within 600 px of what shows. Gives back what stops the waiting. */
export function whenNearViewport(element: Element, listener: () => void): () => void {
  // `rootMargin` alone ends at the edge of the editor's own scroller.
  const options = { rootMargin: MARGIN, scrollMargin: MARGIN };
  observer ??= new IntersectionObserver(tell, options);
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
