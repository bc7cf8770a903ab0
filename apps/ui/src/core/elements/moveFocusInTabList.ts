import type { KeyboardEvent } from 'react';

const previous = (place: number, count: number): number => (place + count - 1) % count;
const next = (place: number, count: number): number => (place + 1) % count;

const STEPS: Record<string, (place: number, count: number) => number> = {
  ArrowLeft: previous,
  ArrowUp: previous,
  ArrowRight: next,
  ArrowDown: next,
  Home: () => 0,
  End: (_place, count) => count - 1,
};

/** For a list of tabs of which one is in the page's tab order: arrow keys go from one to the other. */
export function moveFocusInTabList(event: KeyboardEvent<HTMLElement>): void {
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')];
  const place = tabs.indexOf(event.target as HTMLElement);
  const target = place < 0 ? undefined : STEPS[event.key]?.(place, tabs.length);
  if (target === undefined) return;
  event.preventDefault();
  tabs[target]?.focus({ preventScroll: true });
  // By itself the browser doesn't scroll to a tab that is partly in sight.
  (tabs[target]?.closest('[data-tab]') ?? tabs[target])?.scrollIntoView({
    block: 'nearest',
    inline: 'nearest',
  });
}
