/*
 * Draws the log as a virtual list: just the rows in and around the visible part exist as elements,
 * placed absolutely in a list that is as tall as all rows together. Heights begin as an estimate
 * and are corrected by measuring each rendered row.
 */
import type { IpcActivityRecord } from '@pelmor/contract';
import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useRef } from 'react';
import { classes } from '../elements/classes';

/**
 * Corresponds to the `h-6` of a row without error text. Rows with an error are taller, which is
 * why they are measured.
 */
const ROW_HEIGHT = 24;
/**
 * Built once, because creating a formatter costs far more than using it. `undefined` selects the
 * locale of the runtime.
 */
const timeOfDay = new Intl.DateTimeFormat(undefined, {
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
});

/**
 * The duration is compared with `undefined`, so a call that took 0 is still shown, as "0ms".
 */
function RecordRow({ startTime, category, channel, status, duration, error }: IpcActivityRecord): ReactNode {
  return (
    <>
      <div className="flex h-6 items-center gap-3 whitespace-nowrap text-text-muted">
        <span>{timeOfDay.format(startTime)}</span>
        <span className="w-[10ch] shrink-0">{category}</span>
        <span className={classes('flex-1 truncate', status === 'error' ? 'text-error' : 'text-text')}>
          {channel}
        </span>
        {status === 'active' && <span className="text-accent">…</span>}
        {duration !== undefined && <span>{`${duration}ms`}</span>}
        {status === 'error' && <span className="font-bold text-error">ERR</span>}
      </div>
      {error && <p className="pb-1 pl-6 break-all whitespace-pre-wrap text-error">{error}</p>}
    </>
  );
}

export function RecordList({ records }: { records: IpcActivityRecord[] }): ReactNode {
  const scroller = useRef<HTMLElement>(null);
  // Rows are known by their place, so that a burst of calls changes texts and builds no elements.
  const virtualizer = useVirtualizer({
    count: records.length,
    // A function, since the ref is still null during the first render.
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
  });
  // `measureElement` reads `data-index` to know which row it has measured, so that attribute has
  // to stay next to the ref.
  return (
    <section
      ref={scroller}
      aria-label="Process log"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
      tabIndex={0}
      className="min-h-0 flex-1 overflow-y-auto font-mono text-sm -outline-offset-1 contain-strict select-text"
    >
      <ul aria-label="Calls" className="relative" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => (
          <li
            key={index}
            ref={virtualizer.measureElement}
            data-index={index}
            className="absolute inset-x-0 px-3 hover:bg-hover"
            style={{ top: start }}
          >
            {records[index] && <RecordRow {...records[index]} />}
          </li>
        ))}
      </ul>
    </section>
  );
}
