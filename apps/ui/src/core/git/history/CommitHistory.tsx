/*
 * Shows the commit log as a virtualized tree grid with keyboard control, one expandable row and a
 * button for older commits. CommitHistory owns the page limit, turns the log into graph nodes and
 * handles the loading and empty states. CommitList owns the selected and the expanded commit, both
 * kept as hashes and translated to row indexes on each render. The scroll container alone takes
 * the focus for the rows, so clicks and reveals hand the focus back to it for the arrow keys to
 * work.
 */
import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual';
import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useGitLog } from '../data/queries';
import { moreButtonClasses } from '../elements/PagedList';
import { Spinner } from '../elements/Spinner';
import { CommitHoverCard } from './CommitHoverCard';
import { CommitRow, commitRowId, GridRow } from './CommitRow';
import { parseCommitRefs } from './commitTexts';
import { computeCommitGraph, type GraphNode, ROW_HEIGHT } from './computeCommitGraph';

export const COMMIT_PAGE_SIZE = 100;
const SKELETON_WIDTHS = [62, 48, 70, 55, 66, 44, 58, 50];
/**
 * One shared array, because a new [] on each render would defeat the memo of the first row.
 */
const NO_LANES: number[] = [];

interface CommitListProps {
  nodes: GraphNode[];
  revealHead: number;
  /** A row of its own below the commits. */
  loadMore: ReactNode;
}

function CommitList({ nodes, revealHead, loadMore }: CommitListProps): ReactNode {
  const list = useRef<HTMLDivElement>(null);
  // A hash and not an index, so the selection stays on its commit when a refreshed log shifts the
  // rows. A commit that has left the log has no index and counts as unselected.
  const [selected, setSelected] = useState<string | null>(null);
  const [expanded, setExpanded] = useState<string | null>(null);
  const indexes = useMemo(() => new Map(nodes.map(({ commit }, index) => [commit.hash, index])), [nodes]);
  const selectedIndex = indexes.get(selected ?? '');
  const expandedIndex = indexes.get(expanded ?? '');

  // Rows start from an estimated height and are then measured, since an expanded row is taller.
  // Keys are commit hashes, so a measured height follows its commit when the indexes change.
  const rows = useVirtualizer({
    count: nodes.length,
    getScrollElement: () => list.current,
    estimateSize: () => ROW_HEIGHT,
    getItemKey: useCallback((index: number) => nodes[index]?.commit.hash ?? index, [nodes]),
    overscan: 6,
    // The expanded row stays, or it would unfold again whenever it is scrolled to.
    rangeExtractor: useCallback(
      (range: Range) =>
        [...new Set([...defaultRangeExtractor(range), expandedIndex ?? range.startIndex])].sort(
          (one, other) => one - other,
        ),
      [expandedIndex],
    ),
  });

  // Opening a hash replaces the one that was open, and the same hash again closes it. The updater
  // form reads the current value, so the function stays stable for the memoized rows.
  const toggle = useCallback(
    (hash: string | null) => setExpanded((open) => (open === hash ? null : hash)),
    [],
  );
  const click = useCallback(
    (hash: string) => {
      setSelected(hash);
      toggle(hash);
      list.current?.focus({ preventScroll: true });
    },
    [toggle],
  );
  // Clamps the index, so callers may overshoot. With 100 nodes, End asks for 100 and gets 99,
  // while ArrowUp without a selection asks for -1 and gets 0.
  function select(wanted: number, align: 'auto' | 'center' = 'auto'): void {
    const index = Math.min(Math.max(wanted, 0), nodes.length - 1);
    setSelected(nodes[index]?.commit.hash ?? null);
    // A row with its files may be higher than the list: its top is what must show.
    rows.scrollToIndex(index, { align: index === expandedIndex && align === 'auto' ? 'start' : align });
  }

  // Starts at the current counter, so mounting the list doesn't scroll or take the focus.
  const revealed = useRef(revealHead);
  // Runs after every render, as it has no dependency list; the comparison with the ref lets it act
  // once per change of the counter. If the loaded nodes hold no head, findIndex gives -1 and
  // select falls back to the first row.
  useEffect(() => {
    if (revealed.current === revealHead) return;
    revealed.current = revealHead;
    select(
      nodes.findIndex(({ commit }) => parseCommitRefs(commit.refs).some(({ kind }) => kind === 'head')),
      'center',
    );
    list.current?.focus({ preventScroll: true });
  });

  function onKeyDown(event: KeyboardEvent): void {
    const hasSelection = selectedIndex !== undefined;
    const action = {
      ArrowDown: () => select((selectedIndex ?? -1) + 1),
      ArrowUp: () => select((selectedIndex ?? 0) - 1),
      Home: () => select(0),
      End: () => select(nodes.length),
      Enter: () => hasSelection && toggle(selected),
      ' ': () => hasSelection && toggle(selected),
      ArrowRight: () => hasSelection && setExpanded(selected),
      ArrowLeft: () => setExpanded(null),
      Escape: () => setExpanded(null),
    }[event.key];
    // Buttons in the list keep their own keys.
    if (!action || event.target !== event.currentTarget) return;
    // Keeps the arrows, Home, End and Space from scrolling the container as well. This also holds
    // when the action does nothing, such as Enter without a selection.
    event.preventDefault();
    action();
  }

  const drawn = rows.getVirtualItems();
  // Rows out of view aren't in the DOM, and aria-activedescendant must not name an element that
  // doesn't exist.
  const isSelectedDrawn = drawn.some(({ index }) => index === selectedIndex);
  return (
    <>
      <div
        ref={list}
        role="treegrid"
        aria-label="Commit history"
        aria-activedescendant={selected && isSelectedDrawn ? commitRowId(selected) : undefined}
        tabIndex={0}
        className="min-h-0 flex-auto overflow-x-hidden overflow-y-auto pb-1"
        onKeyDown={onKeyDown}
      >
        <div className="relative" style={{ height: rows.getTotalSize() }}>
          {drawn.map(({ index, key, start }) => {
            const node = nodes[index];
            return (
              node && (
                <div
                  key={key}
                  ref={rows.measureElement}
                  data-index={index}
                  className="absolute inset-x-0"
                  style={{ top: start }}
                >
                  <CommitRow
                    node={node}
                    lanesBefore={nodes[index - 1]?.activeLanesAfter ?? NO_LANES}
                    isSelected={index === selectedIndex}
                    isExpanded={index === expandedIndex}
                    isOtherExpanded={expandedIndex !== undefined && index !== expandedIndex}
                    onClick={click}
                  />
                </div>
              )
            );
          })}
        </div>
        {loadMore && <GridRow>{loadMore}</GridRow>}
      </div>
      <CommitHoverCard list={list} nodes={nodes} />
    </>
  );
}

/** `revealHead` is a counter: each change selects the commit that is checked out. */
export const CommitHistory = memo(function CommitHistory({ revealHead }: { revealHead: number }): ReactNode {
  const [limit, setLimit] = useState(COMMIT_PAGE_SIZE);
  const { data: log, isPending, isPlaceholderData: isLoadingMore } = useGitLog(limit);
  // Memoized on the log, because the row memos, the index map and the virtualizer's keys depend on
  // the identity of the nodes.
  const nodes = useMemo(() => computeCommitGraph(log?.all ?? []), [log]);
  if (isPending) {
    return (
      <div role="status" aria-busy="true" aria-label="Loading" className="animate-late-in overflow-hidden">
        {SKELETON_WIDTHS.map((width) => (
          <div key={width} className="flex h-[22px] items-center gap-2 px-1">
            <div className="size-2 rounded-full bg-active" />
            <div className="h-2 rounded bg-active" style={{ width: `${width}%` }} />
          </div>
        ))}
      </div>
    );
  }
  if (nodes.length === 0) return <p className="p-4 text-center text-sm text-text-muted">No commit history</p>;
  // A full page suggests that more may follow: 100 nodes at a limit of 100 show the button, 73
  // don't. If the history ends exactly at 100, one more click raises the limit to 200 and the
  // button goes away. It also stays, disabled, while placeholder data is shown.
  const loadMore = (isLoadingMore || nodes.length >= limit) && (
    <button
      type="button"
      className={moreButtonClasses}
      disabled={isLoadingMore}
      onClick={() => setLimit(limit + COMMIT_PAGE_SIZE)}
    >
      {isLoadingMore && <Spinner size={12} />}
      {isLoadingMore ? 'Loading…' : 'Load More Commits'}
    </button>
  );
  return <CommitList nodes={nodes} revealHead={revealHead} loadMore={loadMore} />;
});
