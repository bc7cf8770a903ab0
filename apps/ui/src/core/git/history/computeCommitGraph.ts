import type { GitLogEntry } from '@pelmor/contract';

export const ROW_HEIGHT = 22;
const LANE_WIDTH = 11;
const GRAPH_MARGIN = 6;
const LANE_COLORS = 8;

export interface GraphNode {
  commit: GitLogEntry;
  lane: number;
  color: string;
  /** One edge a parent, into the lane where that parent is expected. */
  branches: { from: number; to: number }[];
  /** Other lanes that waited for this commit. */
  joiningLanes: number[];
  /** The lanes that still wait for a commit below this row. */
  activeLanesAfter: number[];
}

export const laneColor = (lane: number): string => `var(--git-branch-${(lane % LANE_COLORS) + 1})`;
export const laneX = (lane: number): number => (lane + 0.5) * LANE_WIDTH + GRAPH_MARGIN / 2;
export const graphWidth = (lanes: number[]): number =>
  (Math.max(0, ...lanes) + 1) * LANE_WIDTH + GRAPH_MARGIN;

/** The first commit and its first parents. */
function mainLineOf(commits: GitLogEntry[]): Set<string> {
  const byHash = new Map(commits.map((commit) => [commit.hash, commit]));
  const line = new Set<string>();
  for (
    let commit = commits[0];
    commit && !line.has(commit.hash);
    commit = byHash.get(commit.parents[0] ?? '')
  ) {
    line.add(commit.hash);
  }
  return line;
}

/**
 * The main line keeps lane 0. A side lane joins it at the parent's row, or where lane 0 waits for that parent too: joined
 * earlier, a branch would seem to fork from a commit that it doesn't know.
 */
export function computeCommitGraph(commits: GitLogEntry[]): GraphNode[] {
  const mainLine = mainLineOf(commits);
  /** The commit that each lane waits for. */
  const awaited: (string | null)[] = [null];
  const freeLane = () => {
    const lane = awaited.indexOf(null, 1);
    return lane < 0 ? awaited.length : lane;
  };
  const laneOf = (hash: string) => {
    const lane = awaited.indexOf(hash);
    return lane < 0 ? null : lane;
  };
  return commits.map((commit) => {
    const isMain = mainLine.has(commit.hash);
    const lane = isMain ? 0 : (laneOf(commit.hash) ?? freeLane());
    const joiningLanes: number[] = [];
    for (const [one, hash] of awaited.entries()) {
      if (hash !== commit.hash) continue;
      awaited[one] = null;
      if (one !== lane) joiningLanes.push(one);
    }
    const branches = commit.parents.map((parent, index) => {
      const own = index === 0 ? lane : null;
      const to = (isMain ? own : null) ?? laneOf(parent) ?? own ?? freeLane();
      awaited[to] = parent;
      return { from: lane, to };
    });
    const activeLanesAfter = [...awaited.keys()].filter((one) => awaited[one]);
    return { commit, lane, color: laneColor(lane), branches, joiningLanes, activeLanesAfter };
  });
}
