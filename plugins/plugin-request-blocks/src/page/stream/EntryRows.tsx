import { formatBytes } from '@pelmor/sdk';
import { ArrowDown, ArrowUp, CircleAlert, Info } from 'lucide-react';
import { type KeyboardEvent, memo, type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react';
import type { Connection } from './Connection';
import { type Entry, isMessage } from './EntryList';
import { clockTime, firstLine } from './entryTexts';

const ROW = 24;
const SPARE_ROWS = 8;

const KINDS = {
  sent: { name: 'Sent', Icon: ArrowUp, icon: 'text-accent', text: 'font-mono' },
  received: { name: 'Received', Icon: ArrowDown, icon: 'text-text-muted', text: 'font-mono' },
  event: { name: 'Event', Icon: Info, icon: 'text-text-muted', text: 'text-text-muted' },
  error: { name: 'Error', Icon: CircleAlert, icon: 'text-error', text: 'text-error' },
};

/** The time of an event goes before its text is cut. */
const WHERE_ROOM = "whole-parts shrink-[99999] before:h-lh before:content-['']";

/** Rows of one height are placed by arithmetic: a list library would measure all 100,000 again for every new one. */
export function EntryRows({ connection }: { connection: Connection }): ReactNode {
  const { entries, selected, scrolledTo } = connection;
  const { dropped, end } = entries;
  const box = useRef<HTMLDivElement>(null);
  /** What the box shows: messages arrive between two draws. */
  const drawn = useRef({ dropped, scrollTop: 0 });
  const [height, setHeight] = useState(0);
  const id = useId();

  const rowsInView = height / ROW;
  const lastTop = Math.max(dropped, end - rowsInView);
  const top = Math.min(Math.max(dropped, scrolledTo ?? lastTop), lastTop);

  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => setHeight(box.current?.clientHeight ?? 0));
    if (box.current) observer.observe(box.current);
    return () => observer.disconnect();
  }, []);

  const readScroll = () => {
    const list = box.current;
    // The list also scrolls when it is drawn, resized or hidden.
    if (!list || height === 0 || list.clientHeight !== height || list.scrollTop === drawn.current.scrollTop)
      return;
    const isAtEnd = list.scrollTop + height >= list.scrollHeight - 2;
    drawn.current.scrollTop = list.scrollTop;
    connection.update({ scrolledTo: isAtEnd ? undefined : drawn.current.dropped + list.scrollTop / ROW });
  };
  useLayoutEffect(() => {
    const list = box.current;
    if (!list) return;
    const wanted = (top - dropped) * ROW;
    // Only when it must move: setting it ends a wheel's glide.
    if (Math.abs(list.scrollTop - wanted) > 1) list.scrollTop = wanted;
    drawn.current = { dropped, scrollTop: list.scrollTop };
  });

  const select = (number: number) => {
    const entry = entries.at(Math.min(Math.max(number, dropped), end - 1));
    if (!entry) return;
    // The first selection gives half of the list's room to the message.
    const room = selected ? rowsInView : rowsInView / 2;
    const shown = Math.min(entry.number, Math.max(top, entry.number + 1 - room));
    connection.update({ selected: entry, scrolledTo: entry.number === end - 1 ? undefined : shown });
  };
  const press = (event: KeyboardEvent) => {
    const from = connection.selected?.number ?? end;
    const page = Math.floor(rowsInView);
    const to = {
      ArrowUp: from - 1,
      ArrowDown: from + 1,
      PageUp: from - page,
      PageDown: from + page,
      Home: 0,
      End: end,
    }[event.key];
    if (to !== undefined) select(to);
    else if (event.key === 'Escape' && selected) connection.update({ selected: undefined });
    else return;
    event.preventDefault();
  };

  const rows: Entry[] = [];
  for (let number = Math.floor(top) - SPARE_ROWS; number < top + rowsInView + SPARE_ROWS; number++) {
    const entry = entries.at(number);
    if (entry) rows.push(entry);
  }
  return (
    <div
      ref={box}
      role="listbox"
      aria-label="Messages"
      aria-activedescendant={selected && `${id}${selected.number}`}
      tabIndex={0}
      onScroll={readScroll}
      onKeyDown={press}
      onClick={({ target }) => {
        const number = (target as Element).closest<HTMLElement>('[data-number]')?.dataset.number;
        if (number) select(Number(number));
      }}
      className="min-h-12 flex-1 basis-0 overflow-y-auto text-sm -outline-offset-1 contain-strict select-none [overflow-anchor:none]"
    >
      <div
        style={{ height: entries.length * ROW, paddingTop: ((rows[0]?.number ?? dropped) - dropped) * ROW }}
      >
        {rows.map((entry, place) => (
          // In a flood all rows are new at each draw, and their elements are reused.
          <Row key={place} id={`${id}${entry.number}`} entry={entry} isSelected={entry === selected} />
        ))}
      </div>
      {entries.messageCount === 0 && !connection.hasEnded && (
        <div className="p-6 text-center text-text-muted">No messages yet.</div>
      )}
    </div>
  );
}

const Row = memo(({ id, entry, isSelected }: { id: string; entry: Entry; isSelected: boolean }) => {
  const { name, Icon, icon, text } = KINDS[entry.kind];
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the list has the focus, and names its selected row.
    <div
      id={id}
      role="option"
      aria-selected={isSelected}
      data-number={entry.number}
      style={{ height: ROW }}
      className={`flex items-center gap-2 pr-3 pl-2.5 whitespace-nowrap ${isSelected ? 'bg-active' : 'hover:bg-hover'}`}
    >
      <Icon size={14} role="img" aria-label={name} className={`shrink-0 ${icon}`} />
      <span className={`${isMessage(entry) ? 'flex-1' : 'flex-auto'} truncate ${text}`}>
        {firstLine(entry)}
      </span>
      {isMessage(entry) && (
        <span className="text-xs text-text-muted tabular-nums @max-[400px]:hidden">
          {formatBytes(entry.size)}
        </span>
      )}
      <span className={`text-xs text-text-muted tabular-nums ${isMessage(entry) ? '' : WHERE_ROOM}`}>
        {clockTime(entry.time)}
      </span>
    </div>
  );
});
