import type { ExtensionRecord } from '@pelmor/contract';
import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { ExtensionCard } from './ExtensionCard';

const CARD_HEIGHT = 116;

interface ExtensionListProps {
  records: ExtensionRecord[];
  /** The list returns to its top when this changes. */
  filter: string;
}

export function ExtensionList({ records, filter }: ExtensionListProps): ReactNode {
  const scroller = useRef<HTMLDivElement>(null);
  const rows = useVirtualizer({
    count: records.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => CARD_HEIGHT,
    // Cards of a hidden view measure nothing, and all of them would then seem to fit.
    measureElement: (element) => element.clientHeight || CARD_HEIGHT,
    overscan: 1,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the filter is the cause
  useLayoutEffect(() => {
    if (rows.scrollOffset) rows.scrollToOffset(0);
  }, [filter]);
  return (
    <div ref={scroller} className="@container min-h-0 flex-1 overflow-y-auto">
      <div className="relative" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ index, start }) => {
          const record = records[index];
          return (
            <div
              key={index}
              ref={rows.measureElement}
              data-index={index}
              className="absolute inset-x-0"
              style={{ top: start }}
            >
              {record && <ExtensionCard key={record.id} extension={record} />}
            </div>
          );
        })}
      </div>
    </div>
  );
}
