import { applyChoicesByIndex, type ConflictChoice, type FrontMatterChange } from '@pelmor/document';
import { TriangleAlert } from 'lucide-react';
import { type ReactNode, useMemo } from 'react';
import { Button } from '../../elements/Button';
import { BlocksPreview } from '../blocks/BlocksPreview';
import type { ChangedSection } from '../blocks/computeBlockDiff';
import { type ConflictCardModel, conflictCardTitle, nameOfBlock } from './conflictCards';

const SIDES = {
  current: { name: 'Current', tint: 'border-vcs-added bg-vcs-added/8', color: 'text-vcs-added' },
  incoming: { name: 'Incoming', tint: 'border-vcs-modified bg-vcs-modified/8', color: 'text-vcs-modified' },
};
type Side = keyof typeof SIDES;
const SIDE_NAMES: readonly Side[] = ['current', 'incoming'];

const SideBySide = ({ cell }: { cell: (side: Side) => ReactNode }): ReactNode => (
  <div className="grid grid-cols-2">
    {SIDE_NAMES.map((side) => (
      <div key={side} className={`flex min-w-0 flex-col gap-2 border-l-2 px-3 py-1.5 ${SIDES[side].tint}`}>
        {cell(side)}
      </div>
    ))}
  </div>
);

function SideColumn({ sections, side }: { sections: ChangedSection[]; side: Side }): ReactNode {
  const isCurrent = side === 'current';
  const previews = sections
    .map((section) => {
      if (section.kind === 'changed') return { blocks: isCurrent ? section.removed : section.added };
      const { before, after } = section;
      return { blocks: [isCurrent ? before : after], compareTo: isCurrent ? after : before };
    })
    .filter(({ blocks }) => blocks.length > 0);
  if (previews.length === 0) return <p className="text-sm text-text-muted italic">Not in this version</p>;
  // biome-ignore lint/suspicious/noArrayIndexKey: a section is known by its place
  return previews.map((preview, index) => <BlocksPreview key={index} {...preview} side={side} />);
}

const FrontMatterConflictTable = ({ changes }: { changes: FrontMatterChange[] }): ReactNode => (
  <SideBySide
    cell={(side) =>
      changes.map(({ key, [side === 'current' ? 'before' : 'after']: value = '(none)' }) => (
        <p key={key} title={value} className="truncate font-mono text-sm select-text">
          <span className="text-text-muted">{key}:</span> {value}
        </p>
      ))
    }
  />
);

export const SourceAdvice = ({
  children,
  onShowSource,
}: {
  children: ReactNode;
  onShowSource: () => void;
}): ReactNode => (
  <p className="px-3 py-2 text-sm text-text-muted">
    <TriangleAlert size={14} className="mr-2 inline align-[-2px] text-warning" />
    {children}{' '}
    <button type="button" className="text-accent hover:underline" onClick={onShowSource}>
      Open in Source
    </button>
  </p>
);

interface ConflictCardProps {
  card: ConflictCardModel;
  /** The whole text with all conflicts. */
  content: string;
  onChange: (content: string) => void;
  onShowSource: () => void;
}

export function ConflictCard({ card, content, onChange, onShowSource }: ConflictCardProps): ReactNode {
  const { group, labels, readView, keepBoth } = card;
  const { sections, request, metadata, incomingValid, canKeepBoth, deleted } = useMemo(readView, [readView]);
  const choose = (choice: ConflictChoice) =>
    applyChoicesByIndex(content, new Map(group.indices.map((place) => [place, choice])));
  const title = group.metadata ? 'File metadata' : conflictCardTitle(sections);
  const fullTitle = [title, request].filter(Boolean).join(': ');
  const keep = (name: string, change: () => string) => (
    <Button className="h-6 px-2 text-sm" onClick={() => onChange(change())}>
      {name}
    </Button>
  );
  return (
    <section aria-label={fullTitle} className="overflow-clip rounded-md border border-border">
      <header className="flex min-h-9 flex-wrap items-center gap-1.5 border-b border-border bg-block-header-bg px-3 py-1">
        <h3 title={fullTitle} className="min-w-48 flex-1 truncate font-medium">
          {title} <span className="ml-1 text-sm font-normal text-text-muted">{request}</span>
        </h3>
        <div className="flex gap-1.5">
          {keep('Keep Current', () => choose('current'))}
          {keep('Keep Incoming', () => choose('incoming'))}
          {canKeepBoth && keep('Keep Both', () => keepBoth() ?? content)}
        </div>
      </header>
      {SIDE_NAMES.map(
        (side) =>
          deleted[side].length > 0 && (
            <p key={side} className="px-3 py-2 text-sm text-text-muted">
              <TriangleAlert size={14} className="mr-2 inline align-[-2px] text-warning" />
              {SIDES[side].name} has deleted {deleted[side].map(nameOfBlock).join(', ')}. Keep{' '}
              {side === 'current' ? 'Incoming' : 'Current'} brings it back.
            </p>
          ),
      )}
      <SideBySide
        cell={(side) => (
          <p title={labels[side]} className="truncate text-sm text-text-muted">
            <span className={`font-medium ${SIDES[side].color}`}>{SIDES[side].name}</span> ({labels[side]})
          </p>
        )}
      />
      {metadata.length > 0 && <FrontMatterConflictTable changes={metadata} />}
      {group.metadata && sections.length === 0 ? (
        metadata.length === 0 && (
          <p className="px-3 py-2 text-sm text-text-muted">
            The two versions of the file header differ only in formatting.
          </p>
        )
      ) : // A conflict that begins in the front matter may reach into the blocks, and the choice decides those too.
      sections.length > 0 && incomingValid ? (
        <SideBySide cell={(side) => <SideColumn sections={sections} side={side} />} />
      ) : (
        <SourceAdvice onShowSource={onShowSource}>This conflict cannot be shown as blocks.</SourceAdvice>
      )}
    </section>
  );
}
