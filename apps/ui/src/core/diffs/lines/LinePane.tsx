import { type ReactNode, type Ref, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

const ROW_HEIGHT = 20;
/** Rows come and go in steps of this many, so that most frames of scrolling draw nothing. */
const STEP = 10;

interface LinePaneProps {
  label: string;
  count: number;
  /** In characters. A width that followed the rows in sight would make the scroll bar jump. */
  width: number;
  renderRow: (row: number) => ReactNode;
  ref?: Ref<HTMLElement>;
  onScroll?: () => void;
}

/** Rows of one height, of which only those in sight exist. It keeps nothing for the others: there may be a million. */
export function LinePane({ label, count, width, renderRow, ref, onScroll }: LinePaneProps): ReactNode {
  const content = useRef<HTMLDivElement>(null);
  const [first, setFirst] = useState(0);
  const [height, setHeight] = useState(0);
  useLayoutEffect(() => {
    const scroller = content.current?.parentElement;
    if (!scroller) return;
    const observer = new ResizeObserver(() => setHeight(scroller.clientHeight));
    observer.observe(scroller);
    return () => observer.disconnect();
  }, []);
  const shown = Math.min(count - first, Math.ceil(height / ROW_HEIGHT) + 4 * STEP);
  return (
    <section
      ref={ref}
      aria-label={label}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
      tabIndex={0}
      className="min-h-0 flex-1 overflow-x-scroll overflow-y-auto font-mono text-sm -outline-offset-1 select-text [overflow-anchor:none] [tab-size:4]"
      onScroll={({ currentTarget: { scrollTop } }) => {
        onScroll?.();
        // Drawn later, a jump would show an empty frame.
        flushSync(() => setFirst(Math.max(0, Math.floor(scrollTop / ROW_HEIGHT / STEP) - 1) * STEP));
      }}
    >
      <div
        ref={content}
        className="w-max"
        style={{
          height: count * ROW_HEIGHT,
          paddingTop: Math.min(first, count) * ROW_HEIGHT,
          lineHeight: `${ROW_HEIGHT}px`,
          minWidth: `max(100%, ${width}ch)`,
        }}
      >
        {Array.from({ length: shown }, (_, step) => renderRow(first + step))}
      </div>
    </section>
  );
}
