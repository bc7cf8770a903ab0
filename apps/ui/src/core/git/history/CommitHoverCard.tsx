/*
 * Shows a floating details card for the history row on which the pointer rests. Listeners on the
 * document find the row or card under the pointer, and timers decide when the row changes. The row
 * element serves as the anchor for positioning, and its data-hash leads to the node whose commit
 * is drawn. The card is rendered into the body, so the list's scroll box can't clip it.
 */
import { autoUpdate, offset, shift, useFloating } from '@floating-ui/react-dom';
import { memo, type ReactNode, type RefObject, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { CommitDetailsCard } from './CommitDetailsCard';
import type { GraphNode } from './computeCommitGraph';

const OPEN_DELAY = 600;
const CLOSE_DELAY = 150;

/** The row on which the pointer has rested, for as long as it stays on that row or on its card. */
function useRestedRow(list: RefObject<HTMLElement | null>): HTMLElement | null {
  const [rested, setRested] = useState<HTMLElement | null>(null);
  useEffect(() => {
    // The target under the pointer, while shown is the row whose card is open. Both live in the
    // effect, so pointer moves cause no render until a timer fires.
    let pointed: Element | null = null;
    let shown: HTMLElement | null = null;
    let timers: ReturnType<typeof setTimeout>[] = [];
    const show = (row: HTMLElement | null) => {
      shown = row;
      setRested(row);
    };
    const pointAt = (target: EventTarget | null) => {
      const found =
        target instanceof Element ? target.closest<HTMLElement>('[data-hash], [data-commit-card]') : null;
      // Moves between the children of one row end here, so they don't restart its delay.
      if (found === pointed) return;
      pointed = found;
      timers.forEach(clearTimeout);
      // The timers have just been cleared, so coming back to the shown row or reaching the card
      // within 150 ms cancels the pending close.
      if (found && (found === shown || found.matches('[data-commit-card]'))) return;
      // Going from one row to another closes the old card after 150 ms and opens the new one after
      // 600 ms, if the pointer stays.
      timers = [setTimeout(show, CLOSE_DELAY, null)];
      if (found && list.current?.contains(found)) timers.push(setTimeout(show, OPEN_DELAY, found));
    };
    const stop = new AbortController();
    const options = { signal: stop.signal, passive: true };
    // When the pointer leaves the window, relatedTarget is null, which starts the close as well.
    document.addEventListener('pointerout', ({ relatedTarget }) => pointAt(relatedTarget), options);
    document.addEventListener('pointerover', ({ target }) => pointAt(target), options);
    // Scrolling moves the rows under a still pointer, so it counts as leaving.
    list.current?.addEventListener('scroll', () => pointAt(null), options);
    return () => {
      stop.abort();
      timers.forEach(clearTimeout);
    };
  }, [list]);
  return rested;
}

function FloatingCard({ row, node }: { row: HTMLElement; node: GraphNode }): ReactNode {
  const { refs, floatingStyles } = useFloating({
    elements: { reference: row },
    placement: 'right-start',
    strategy: 'fixed',
    middleware: [offset(6), shift({ padding: 8, crossAxis: true })],
    whileElementsMounted: autoUpdate,
  });
  return createPortal(
    <aside
      ref={refs.setFloating}
      data-commit-card
      aria-label="Commit details"
      style={floatingStyles}
      className="z-30 w-max max-w-[min(380px,100vw-16px)] animate-fade-in rounded-md border border-border bg-overlay shadow-lg shadow-ui-shadow"
    >
      <CommitDetailsCard commit={node.commit} color={node.color} />
    </aside>,
    document.body,
  );
}

/** One card for all rows of the list. */
export const CommitHoverCard = memo(function CommitHoverCard({
  list,
  nodes,
}: {
  list: RefObject<HTMLElement | null>;
  nodes: GraphNode[];
}): ReactNode {
  const row = useRestedRow(list);
  // Undefined when the commit has dropped out of the nodes while its row was still remembered; no
  // card is drawn then.
  const node = row && nodes.find(({ commit }) => commit.hash === row.dataset.hash);
  return row && node && <FloatingCard key={node.commit.hash} row={row} node={node} />;
});
