/*
 * Shows the line differences of two texts, in one column or in two panes. useLineDiff supplies the
 * stretches and the split lines, useLayout turns them into a row count, a lookup and a width, and
 * LinePane asks for the rows it needs by number. The lookup gives line indexes, with which the
 * text is then read from the arrays. In split mode both panes use the same row numbers, so equal
 * scroll positions put matching lines side by side.
 */
import { memo, type ReactNode, useMemo, useRef } from 'react';
import { PaneHeader } from '../../blobs/PaneHeader';
import { ResizableHandle, ResizablePanel, ResizablePanelGroup } from '../../elements/Resizable';
import type { DiffMode } from '../elements/FileViewToggle';
import { LoadFailure, Waiting } from '../elements/TabFrame';
import { diffRows } from './diffRows';
import { LinePane } from './LinePane';
import { type LineDiff, useLineDiff } from './useLineDiff';

/** Laying out a longer line holds the page up. */
const LONGEST_LINE = 20_000;

const ROW_LOOKS = {
  normal: '',
  removed: 'bg-vcs-removed/15',
  added: 'bg-vcs-added/15',
  empty: 'bg-hover/50',
};
const SIGNS = {
  normal: { sign: '', bar: 'border-transparent' },
  empty: { sign: '', bar: 'border-transparent' },
  removed: { sign: '-', bar: 'border-vcs-removed' },
  added: { sign: '+', bar: 'border-vcs-added' },
};

interface RowProps {
  type: keyof typeof ROW_LOOKS;
  text: string | undefined;
  /** Of the longest line number. */
  digits: number;
  /**
   * Counts from zero and is shown plus one. Undefined leaves the number column blank but keeps its
   * width.
   */
  line: number | undefined;
  /** One column has the lines of both texts, and a sign. */
  isUnified?: boolean;
  compareLine?: number;
}

/**
 * Its props are plain values, so memo spares the rows that stay in sight when scrolling adds
 * others.
 */
const Row = memo(function Row({
  type,
  text = '',
  digits,
  line,
  isUnified,
  compareLine,
}: RowProps): ReactNode {
  const number = (index: number | undefined) => (
    <span className="shrink-0 text-right text-text-muted select-none" style={{ width: `${digits + 2}ch` }}>
      {index !== undefined && index + 1}
    </span>
  );
  // The split lines keep their line ends, which must not reach a row of fixed height.
  const content = text.replace(/\r?\n$/, '');
  // A line of 20,500 characters shows the first 20,000 and a note of 500 more. For shorter lines
  // this is zero or negative, and the note is left out.
  const hidden = content.length - LONGEST_LINE;
  return (
    <div
      data-row={type}
      className={`flex h-[20px] ${ROW_LOOKS[type]} ${isUnified ? `border-l-2 ${SIGNS[type].bar}` : ''}`}
    >
      {number(line)}
      {isUnified && number(compareLine)}
      <span className={`shrink-0 text-center select-none ${isUnified ? 'w-[3ch]' : 'w-[2ch]'}`}>
        {isUnified && SIGNS[type].sign}
      </span>
      <span className="whitespace-pre">{content.slice(0, LONGEST_LINE) || ' '}</span>
      {hidden > 0 && (
        <span className="pl-2 whitespace-pre text-text-muted select-none">… {hidden} more characters</span>
      )}
    </div>
  );
});

function useLayout({ stretches, lines }: LineDiff, mode: DiffMode) {
  return useMemo(() => {
    // Both sides share the digits of the longer text, so the columns line up: 90 and 1,200 lines
    // give 4.
    const digits = String(Math.max(lines.base.length, lines.compare.length)).length;
    const longest = [lines.base, lines.compare].map((side) =>
      side.reduce((most, { length }) => Math.max(most, length), 0),
    );
    // The room before the text, in characters. In split mode a number takes digits + 2 and the gap
    // 2, so 3 digits make 7. Unified has two numbers and a sign of 3, which is 13, and gets 14.
    const margin = (digits + 4) * (mode === 'split' ? 1 : 2);
    return {
      ...diffRows(stretches, mode),
      digits,
      width: Math.min(Math.max(...longest), LONGEST_LINE) + margin,
    };
  }, [stretches, lines, mode]);
}

function UnifiedLines({ diff }: { diff: LineDiff }): ReactNode {
  const { count, at, digits, width } = useLayout(diff, 'unified');
  const renderRow = (row: number) => {
    const { base, compare, isChanged } = at(row);
    // Unchanged rows have both indexes and read the compare text. A row without a compare index is
    // a removed line.
    const text = compare === undefined ? diff.lines.base[base ?? 0] : diff.lines.compare[compare];
    const type = isChanged ? (compare === undefined ? 'removed' : 'added') : 'normal';
    return (
      <Row key={row} isUnified type={type} text={text} digits={digits} line={base} compareLine={compare} />
    );
  };
  return (
    <div className="flex h-full flex-col">
      <LinePane label="Changed lines" count={count} width={width} renderRow={renderRow} />
    </div>
  );
}

type Side = 'base' | 'compare';

function SplitLines({ diff, labels }: { diff: LineDiff; labels: Record<Side, string> }): ReactNode {
  const { count, at, digits, width } = useLayout(diff, 'split');
  const panes = { base: useRef<HTMLElement>(null), compare: useRef<HTMLElement>(null) };
  // The scroll position last written to either pane, by which the event that this write causes is
  // recognized.
  const copied = useRef(0);
  const follow = (side: Side) => {
    const top = panes[side].current?.scrollTop ?? 0;
    const other = panes[side === 'base' ? 'compare' : 'base'].current;
    // The echo comes a frame later, and would pull back a pane that has scrolled on.
    if (!other || top === copied.current) return;
    other.scrollTop = top;
    // Read back, because the browser may clamp or round what was written. If base moves to 400,
    // compare is set to 400, and its own event then finds 400 here and stops.
    copied.current = other.scrollTop;
  };
  const pane = (side: Side, tone: 'removed' | 'added') => {
    const renderRow = (row: number) => {
      // In a change of three removed lines and one added, the compare side has no line in the last
      // two rows. They are drawn as empty and keep both panes equally long.
      const { [side]: line, isChanged } = at(row);
      const type = line === undefined ? 'empty' : isChanged ? tone : 'normal';
      // No line has index -1, so an empty row gets undefined and falls back to an empty text.
      return <Row key={row} type={type} text={diff.lines[side][line ?? -1]} digits={digits} line={line} />;
    };
    return (
      <ResizablePanel defaultSize="50%" minSize="20%">
        <div className="flex h-full flex-col">
          <PaneHeader label={labels[side]} note={side} tone={tone} />
          <LinePane
            ref={panes[side]}
            label={`Lines of ${labels[side]}`}
            count={count}
            width={width}
            renderRow={renderRow}
            onScroll={() => follow(side)}
          />
        </div>
      </ResizablePanel>
    );
  };
  return (
    <ResizablePanelGroup>
      {pane('base', 'removed')}
      <ResizableHandle aria-label="Resize texts" className="bg-border" />
      {pane('compare', 'added')}
    </ResizablePanelGroup>
  );
}

export interface ComparedTexts {
  baseContent: string;
  compareContent: string;
  baseLabel: string;
  compareLabel: string;
  mode: DiffMode;
}

export function LineDiffView({
  baseContent,
  compareContent,
  baseLabel,
  compareLabel,
  mode,
}: ComparedTexts): ReactNode {
  const diff = useLineDiff(baseContent, compareContent);
  // There is no diff until the first answer. After that, the last one stays on screen while
  // changed texts are compared.
  if (!diff) return <Waiting />;
  if (diff instanceof Error) return <LoadFailure title="The texts could not be compared" error={diff} />;
  if (mode === 'unified') return <UnifiedLines diff={diff} />;
  return <SplitLines diff={diff} labels={{ base: baseLabel, compare: compareLabel }} />;
}
