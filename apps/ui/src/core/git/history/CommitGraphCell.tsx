/*
 * Draws the lane graph beside the history, one SVG per row, so that the lines of neighboring rows
 * meet at their edges. A cell takes the lanes left by the row above, bends or stops those that end
 * at its commit, and starts curves toward the lanes of its branches. The tail carries the lanes
 * that remain past an expanded commit's files, down to the next row.
 */
import { memo, type ReactNode } from 'react';
import { classes } from '../../elements/classes';
import { type GraphNode, graphWidth, laneColor, laneX, ROW_HEIGHT } from './computeCommitGraph';

const STROKE_WIDTH = 1.5;
const MIDDLE = ROW_HEIGHT / 2;

interface CellProps {
  node: GraphNode;
  /** The lanes that come down from the row above. */
  lanesBefore: number[];
  isSelected: boolean;
}

export const CommitGraphCell = memo(function CommitGraphCell({
  node,
  lanesBefore,
  isSelected,
}: CellProps): ReactNode {
  const { commit, lane, color, branches, joiningLanes, activeLanesAfter } = node;
  const x = laneX(lane);
  // Wide enough for the lanes that enter, the lanes that leave and the dot itself, so the text
  // after the graph starts clear of the lines.
  const width = graphWidth([lane, ...lanesBefore, ...activeLanesAfter]);
  // Starts at the top edge of the row. A joining lane curves into the dot, the commit's own lane
  // stops at the dot, and another lane runs straight through to the bottom edge.
  const lineFromAbove = (one: number) =>
    joiningLanes.includes(one)
      ? `M${laneX(one)} 0C${laneX(one)} ${MIDDLE} ${x} 0 ${x} ${MIDDLE}`
      : `M${laneX(one)} 0V${one === lane ? MIDDLE : ROW_HEIGHT}`;
  // Counts the branches before they are reduced to distinct target lanes below, so a commit whose
  // two branches share a lane is still drawn as a merge, with one curve.
  const isMerge = branches.length > 1;
  // Ids are global to the page, hence the hash. The mask cuts the lines away under a merge's ring,
  // leaving a gap around its core. It reaches 1px past the row at top and bottom, because the
  // round caps of a 1.5px stroke stick out by 0.75px and would be clipped.
  const maskId = `git-graph-mask-${commit.hash}`;
  const center = { cx: x, cy: MIDDLE };
  const dot = classes(
    'transition-[r] duration-100',
    isSelected ? '[r:5.5px]' : '[r:4px] group-hover:[r:5.5px]',
  );
  // The core of a merge grows together with its ring, on selection and on hover of the row.
  const core = classes(
    'transition-[r] duration-100',
    isSelected ? '[r:2.25px]' : '[r:1.75px] group-hover:[r:2.25px]',
  );
  return (
    <svg
      aria-hidden="true"
      width={width}
      height={ROW_HEIGHT}
      className="shrink-0 overflow-visible"
      strokeWidth={STROKE_WIDTH}
    >
      {isMerge && (
        <mask id={maskId} maskUnits="userSpaceOnUse" x={0} y={-1} width={width} height={ROW_HEIGHT + 2}>
          <rect y={-1} width={width} height={ROW_HEIGHT + 2} fill="white" />
          <circle {...center} className={dot} fill="black" />
        </mask>
      )}
      <g fill="none" strokeLinecap="round" mask={isMerge ? `url(#${maskId})` : undefined}>
        {lanesBefore.map((one) => (
          <path key={one} stroke={laneColor(one)} d={lineFromAbove(one)} />
        ))}
        {[...new Set(branches.map(({ to }) => to))].map((to) => (
          <path
            key={to}
            stroke={laneColor(to)}
            d={`M${x} ${MIDDLE}C${x} ${ROW_HEIGHT} ${laneX(to)} ${MIDDLE} ${laneX(to)} ${ROW_HEIGHT}`}
          />
        ))}
      </g>
      {isSelected && <circle {...center} r={8.5} fill={color} opacity={0.25} />}
      {isMerge && <circle {...center} className={dot} fill="none" stroke={color} />}
      <circle {...center} className={isMerge ? core : dot} fill={color} />
    </svg>
  );
});

/** Continues the lanes beside the files of an expanded commit. */
export function CommitGraphTail({
  node: { lane, activeLanesAfter },
  width,
}: {
  node: GraphNode;
  width: number;
}): ReactNode {
  // When no lane goes on after the commit, its own lane is drawn instead, so the files still hang
  // from a line.
  return (
    <svg
      aria-hidden="true"
      width={width}
      className="pointer-events-none absolute top-0 left-0 h-full"
      strokeWidth={STROKE_WIDTH}
    >
      {(activeLanesAfter.length > 0 ? activeLanesAfter : [lane]).map((one) => (
        <line key={one} x1={laneX(one)} x2={laneX(one)} y2="100%" stroke={laneColor(one)} />
      ))}
    </svg>
  );
}
