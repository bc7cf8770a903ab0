/*
 * Renders one commit of the history: graph cell, message, author, ref badge and a button for the
 * whole diff, with the changed files in a second grid row when it is expanded. The row holds no
 * selection state; it reports a click with its hash and gets its flags back from the list. The
 * element id and data-hash tie it to code elsewhere: the list names the active row by the id, and
 * the hover card finds the commit by the hash.
 */
import { FileDiff, Tag } from 'lucide-react';
import { memo, type ReactNode, useEffect, useRef, useState } from 'react';
import { classes } from '../../elements/classes';
import { openCommitDiff } from '../data/gitTabs';
import { ScmIconButton } from '../elements/ScmIconButton';
import { useLingering } from '../elements/useLingering';
import { CommitFilesList } from './CommitFilesList';
import { CommitGraphCell, CommitGraphTail } from './CommitGraphCell';
import { parseCommitRefs } from './commitTexts';
import { type GraphNode, graphWidth } from './computeCommitGraph';

/**
 * Shows the first ref in full and the rest as a number, with the names in the tooltip. "HEAD ->
 * main, origin/main, tag: 1.0" gives the badge "main" and "+2". Without refs, nothing is drawn.
 */
function CommitRefBadges({ refs }: { refs: string }): ReactNode {
  const badges = parseCommitRefs(refs);
  const [first] = badges;
  return (
    first && (
      <span
        title={badges.map(({ name }) => name).join(', ')}
        className="flex max-w-[45%] min-w-0 items-center gap-0.5 text-2xs text-text-muted"
      >
        <span
          className={classes(
            'flex min-w-0 items-center gap-0.5 rounded-sm border px-1',
            first.kind === 'head' ? 'border-accent text-accent' : 'border-border',
          )}
        >
          {first.kind === 'tag' && <Tag size={9} className="shrink-0" />}
          <span className="truncate">{first.name}</span>
        </span>
        {badges.length > 1 && `+${badges.length - 1}`}
      </span>
    )
  );
}

/** Its height follows the list's, which grows when the files have been read. */
function CommitFilesExpander({ node, isOpen }: { node: GraphNode; isOpen: boolean }): ReactNode {
  const content = useRef<HTMLDivElement>(null);
  // Starts at 0, so the first measurement gives the height transition a distance to run when the
  // files unfold.
  const [height, setHeight] = useState(0);
  // Measures the inner element, whose height is natural, and not the clipped box around it, whose
  // height is set from the result. Observing the outer box would only report back the value set
  // here.
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => setHeight(entry?.contentRect.height ?? 0));
    if (content.current) observer.observe(content.current);
    return () => observer.disconnect();
  }, []);
  // Built from the commit's own lane and those that go on, so the file names start to the right of
  // the lines that CommitGraphTail draws in the same width.
  const indent = graphWidth([node.lane, ...node.activeLanesAfter]);
  return (
    <div
      className="relative overflow-clip transition-[height] duration-150 ease-out"
      style={{ height: isOpen ? height : 0, paddingLeft: indent }}
    >
      <CommitGraphTail node={node} width={indent} />
      <div ref={content}>
        <CommitFilesList commit={node.commit} />
      </div>
    </div>
  );
}

/** Unlike an option of a list, it may hold buttons. */
const Cell = (properties: { className?: string; children: ReactNode }): ReactNode => (
  // biome-ignore lint/a11y: the list has the focus and the keys of all its rows
  <div role="gridcell" {...properties} />
);

/** What stands between the commits. */
export const GridRow = ({ children }: { children: ReactNode }): ReactNode => (
  // biome-ignore lint/a11y: as above
  <div role="row">
    <Cell>{children}</Cell>
  </div>
);

interface CommitRowProps {
  node: GraphNode;
  lanesBefore: number[];
  isSelected: boolean;
  isExpanded: boolean;
  /** Then this one closes at once, without animation. */
  isOtherExpanded: boolean;
  onClick: (hash: string) => void;
}

/**
 * Used for the element and for the list's aria-activedescendant, so the two can't drift apart.
 */
export const commitRowId = (hash: string): string => `commit-${hash}`;

/**
 * The memo pays off only while the list passes stable props, which is why click is a callback and
 * the missing lanes are a shared constant.
 */
export const CommitRow = memo(function CommitRow({
  node,
  lanesBefore,
  isSelected,
  isExpanded,
  isOtherExpanded,
  onClick,
}: CommitRowProps): ReactNode {
  const { commit } = node;
  // The 150 matches the duration of the height transition, so the files stay mounted while the row
  // folds. When another row opens, they are dropped at once. Rows that aren't expanded don't mount
  // the file list and so don't ask for its files.
  const showsFiles = useLingering(isExpanded, 150) && !isOtherExpanded;
  return (
    <>
      {/* biome-ignore lint/a11y: the list has the focus and the keys of all its rows */}
      <div
        id={commitRowId(commit.hash)}
        role="row"
        aria-selected={isSelected}
        aria-expanded={isExpanded}
        data-hash={commit.hash}
        className={classes(
          'group flex h-[22px] items-center gap-1 pr-2',
          isSelected ? 'bg-active' : 'hover:bg-hover',
        )}
        onClick={() => onClick(commit.hash)}
      >
        <Cell className="contents">
          <CommitGraphCell node={node} lanesBefore={lanesBefore} isSelected={isSelected} />
          <span className="min-w-16 flex-1 truncate">
            {commit.message} <span className="pl-0.5 text-xs text-text-muted">{commit.author}</span>
          </span>
          <CommitRefBadges refs={commit.refs} />
          <ScmIconButton
            label={`Open changes in ${commit.shortHash}`}
            tip="Open Changes"
            className={isSelected ? undefined : 'hidden group-hover:inline-flex'}
            onClick={() => openCommitDiff(commit)}
          >
            <FileDiff size={13} />
          </ScmIconButton>
        </Cell>
      </div>
      {showsFiles && (
        <GridRow>
          <CommitFilesExpander node={node} isOpen={isExpanded} />
        </GridRow>
      )}
    </>
  );
});
