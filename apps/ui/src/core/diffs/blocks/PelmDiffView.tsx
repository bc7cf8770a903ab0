import type { BlockNode } from '@pelmor/contract';
import { diffFrontMatter, type FrontMatterChange } from '@pelmor/document';
import { Info } from 'lucide-react';
import { type ReactNode, useMemo } from 'react';
import { PaneHeader } from '../../blobs/PaneHeader';
import { classes } from '../../elements/classes';
import type { ComparedTexts } from '../lines/LineDiffView';
import { BlocksPreview } from './BlocksPreview';
import { type BlockDiffSection, compareVersions, isChangedSection } from './computeBlockDiff';
import { useBlockParser } from './useBlockParser';

const TONES = {
  added: 'border-l-vcs-added bg-vcs-added/12',
  removed: 'border-l-vcs-removed bg-vcs-removed/12',
};
const LABELS = {
  Added: 'text-vcs-added',
  After: 'text-vcs-added',
  Removed: 'text-vcs-removed',
  Before: 'text-vcs-removed',
  Modified: 'text-vcs-modified',
};

interface DiffBlockCellProps {
  blocks: BlockNode[];
  compareTo?: BlockNode;
  tone?: keyof typeof TONES;
  label?: keyof typeof LABELS;
}

const DiffBlockCell = ({ blocks, compareTo, tone, label }: DiffBlockCellProps): ReactNode => (
  <div
    data-cell={label}
    className={classes(
      'min-w-0 border-l-2 px-4 py-2 max-[1100px]:px-2.5',
      tone ? TONES[tone] : 'border-l-transparent',
    )}
  >
    {label && (
      <p className={`mb-1 text-[11px] font-semibold tracking-[.06em] uppercase ${LABELS[label]}`}>{label}</p>
    )}
    <BlocksPreview blocks={blocks} compareTo={compareTo} side={tone} />
  </div>
);

/** The older and the newer cell of a section; a side that has nothing gets none. */
function cellsOf(section: BlockDiffSection, isSplit: boolean): [ReactNode, ReactNode] {
  if (section.kind === 'unchanged') {
    const cell = <DiffBlockCell blocks={section.blocks} />;
    return [cell, isSplit && cell];
  }
  if (section.kind === 'modified') {
    const { before, after } = section;
    return [
      <DiffBlockCell
        key="before"
        blocks={[before]}
        compareTo={after}
        tone="removed"
        label={isSplit ? 'Modified' : 'Before'}
      />,
      <DiffBlockCell
        key="after"
        blocks={[after]}
        compareTo={before}
        tone="added"
        label={isSplit ? 'Modified' : 'After'}
      />,
    ];
  }
  const { removed, added } = section;
  return [
    removed.length > 0 && <DiffBlockCell blocks={removed} tone="removed" label="Removed" />,
    added.length > 0 && <DiffBlockCell blocks={added} tone="added" label="Added" />,
  ];
}

const EmptyDiffCell = (): ReactNode => <div className="bg-hover/50" />;

function SplitSection({ section }: { section: BlockDiffSection }): ReactNode {
  const [left, right] = cellsOf(section, true);
  return (
    <div className="grid grid-cols-2">
      {left || <EmptyDiffCell />}
      <div className="grid grid-cols-1 border-l border-border">{right || <EmptyDiffCell />}</div>
    </div>
  );
}

function UnifiedSection({ section }: { section: BlockDiffSection }): ReactNode {
  const [older, newer] = cellsOf(section, false);
  return (
    <div className="border-b border-ui-border-subtle">
      {older}
      {newer}
    </div>
  );
}

const BANNER = 'flex gap-2 border-b border-border bg-surface px-3 py-1.5 text-sm';

const FrontMatterChangesBanner = ({ changes }: { changes: FrontMatterChange[] }): ReactNode => (
  <div className={BANNER}>
    <Info size={14} className="mt-0.5 shrink-0 text-vcs-modified" />
    <div className="min-w-0 select-text">
      <p>File metadata changed</p>
      {changes.map(({ key, before = '(none)', after = '(none)' }) => (
        <p
          key={key}
          title={`${key}: ${before} → ${after}`}
          className="truncate font-mono text-xs text-text-muted"
        >
          {key}: <del className="text-vcs-removed">{before}</del>{' '}
          <span className="text-vcs-added">{after}</span>
        </p>
      ))}
    </div>
  </div>
);

const DiffNotice = ({ text }: { text: string }): ReactNode => (
  <p className={`${BANNER} items-center text-text-muted`}>
    <Info size={14} className="shrink-0" /> {text}
  </p>
);

/** Two versions of a document as blocks. */
export function PelmDiffView({
  baseContent,
  compareContent,
  baseLabel,
  compareLabel,
  mode,
}: ComparedTexts): ReactNode {
  const parse = useBlockParser();
  const { sections, metadata } = useMemo(
    () => ({
      sections: compareVersions(baseContent, compareContent, parse),
      metadata:
        baseContent.trim() && compareContent.trim() ? diffFrontMatter(baseContent, compareContent) : [],
    }),
    [parse, baseContent, compareContent],
  );
  const Section = mode === 'split' ? SplitSection : UnifiedSection;
  return (
    <section
      aria-label="Changed blocks"
      data-takes-focus
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
      tabIndex={0}
      className="h-full overflow-y-auto -outline-offset-1"
    >
      {mode === 'split' && (
        <div className="sticky top-0 z-10 grid grid-cols-2 bg-editor-bg">
          <PaneHeader label={baseLabel} note="base" tone="removed" />
          <PaneHeader label={compareLabel} note="compare" tone="added" />
        </div>
      )}
      {metadata.length > 0 && <FrontMatterChangesBanner changes={metadata} />}
      {!sections.some(isChangedSection) && <DiffNotice text="No changes to the blocks in this file." />}
      {sections.map((section, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a section is known by its place
        <Section key={`${section.kind} ${index}`} section={section} />
      ))}
    </section>
  );
}
