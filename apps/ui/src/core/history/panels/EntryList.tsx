/*
 * Draws history entries as a virtual list of cards under day headings. `toRows` flattens the
 * entries into one array of headings and cards, and the virtualizer picks the rows near the
 * visible part, measures them and places them by offset. What a card shows is held in `EntryList`
 * by entry id, because the card itself is unmounted when it scrolls away. Selection and folding
 * belong to the parent and come in as props.
 */
import type { HistoryEntry } from '@pelmor/contract';
import { useVirtualizer } from '@tanstack/react-virtual';
import { ChevronDown, ChevronRight } from 'lucide-react';
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { type CardView, closedCard } from '../card/CardView';
import { HistoryEntryCard } from '../card/HistoryEntryCard';
import { historyDateGroup } from '../entries/formatting';
import type { Selection } from './useSelection';

/**
 * First guesses in pixels, used until `measureElement` has the real height of a drawn row. An open
 * card may be much taller.
 */
const [HEADING_HEIGHT, CARD_HEIGHT] = [28, 96];

/**
 * A heading has `entry` undefined, so testing `row.entry` is enough to tell the two kinds apart.
 */
type Row =
  { key: string; entry: HistoryEntry } | { key: string; entry?: undefined; label: string; count: number };

export interface Folding {
  folded: ReadonlySet<string>;
  toggle: (label: string) => void;
}

interface EntryListProps {
  entries: HistoryEntry[];
  project: string | null;
  query: string;
  selection: Selection;
  /** Only the project's list folds its days and links to documents. */
  folding?: Folding;
}

/**
 * Days come in the order in which their first entry appears, so the entries must already be
 * sorted. A folded day keeps its heading and full count but loses its cards: with 3 entries today
 * and `TODAY` folded, one row with count 3 is left.
 */
function toRows(entries: HistoryEntry[], folded?: ReadonlySet<string>): Row[] {
  // Midnight in local time, as the start of today. It is taken when the rows are made, so labels
  // move on with the next change of entries or folding.
  const today = new Date().setHours(0, 0, 0, 0);
  const groups = new Map<string, Row[]>();
  for (const entry of entries) {
    const label = historyDateGroup(entry.timestamp, today);
    if (!groups.has(label)) groups.set(label, []);
    // The prefix keeps an entry's key apart from a heading's, which is the bare label; both share
    // one set of keys in the virtualizer.
    groups.get(label)?.push({ key: `entry ${entry.id}`, entry });
  }
  return [...groups].flatMap(([label, cards]) => [
    { key: label, label, count: cards.length },
    ...(folded?.has(label) ? [] : cards),
  ]);
}

/**
 * A plain heading without `folding`, otherwise a button that folds its day and shows the count.
 */
function DayHeading({
  label,
  count,
  folding,
}: {
  label: string;
  count: number;
  folding?: Folding;
}): ReactNode {
  const look = 'flex h-7 w-full items-center gap-1.5 px-2 text-xs font-medium tracking-wide text-text-muted';
  if (!folding)
    return (
      <h2 className={look}>
        {label}
        <span className="h-px flex-1 bg-border" />
      </h2>
    );
  const isOpen = !folding.folded.has(label);
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <button
      type="button"
      aria-expanded={isOpen}
      onClick={() => folding.toggle(label)}
      className={`${look} -outline-offset-2 hover:text-text`}
    >
      <Chevron size={12} aria-hidden />
      {label}
      <span className="ml-auto tabular-nums">{count}</span>
    </button>
  );
}

export function EntryList({ entries, project, query, selection, folding }: EntryListProps): ReactNode {
  const scroller = useRef<HTMLDivElement>(null);
  const folded = folding?.folded;
  // Kept between renders, since the item keys and the clearing of views below depend on the
  // identity of `rows`.
  const rows = useMemo(() => toRows(entries, folded), [entries, folded]);
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: (index) => (rows[index]?.entry ? CARD_HEIGHT : HEADING_HEIGHT),
    getItemKey: useCallback((index: number) => rows[index]?.key ?? index, [rows]),
    overscan: 4,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new search shows its first matches
  useEffect(() => void scroller.current?.scrollTo({ top: 0 }), [query]);

  // Kept here, since a card that is scrolled away isn't drawn; it ends when its entry leaves the list.
  const [views, setViews] = useState<ReadonlyMap<string, CardView>>(new Map());
  // Copies the map, because React would skip the render if the same one came back. The function
  // itself stays the same, so cards don't get a new `onView` each time.
  const setView = useCallback(
    (id: string, view: CardView) => setViews((all) => new Map(all).set(id, view)),
    [],
  );
  // Folding a day also takes its entries out of `rows`, so its cards are closed when it is
  // unfolded. An empty map is returned as it is, which spares a render.
  useEffect(() => {
    setViews((all) => {
      if (all.size === 0) return all;
      // Headings add undefined to the set, which does no harm as the views are kept under entry
      // ids.
      const listed = new Set(rows.map(({ entry }) => entry?.id));
      return new Map([...all].filter(([id]) => listed.has(id)));
    });
  }, [rows]);

  return (
    <div ref={scroller} data-history-list className="min-h-0 flex-1 overflow-y-auto contain-strict">
      <div className="relative" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, key, start }) => {
          const row = rows[index];
          return (
            <div
              key={key}
              ref={virtualizer.measureElement}
              data-index={index}
              className="absolute inset-x-0 top-0"
              style={{ transform: `translateY(${start}px)` }}
            >
              {row?.entry ? (
                <HistoryEntryCard
                  entry={row.entry}
                  project={project}
                  query={query}
                  isGlobal={folding !== undefined}
                  view={views.get(row.entry.id) ?? closedCard}
                  onView={setView}
                  isSelected={selection.isSelecting ? selection.has(row.entry) : undefined}
                  onToggleSelect={selection.toggle}
                />
              ) : (
                row && <DayHeading label={row.label} count={row.count} folding={folding} />
              )}
            </div>
          );
        })}
      </div>
    </div>
  );
}
