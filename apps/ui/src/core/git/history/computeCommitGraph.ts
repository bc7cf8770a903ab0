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

/** The main line keeps lane 0; every other commit takes the lane that a child chose for it, or the lowest free one. */
export function computeCommitGraph(commits: GitLogEntry[]): GraphNode[] {
  const mainLine = mainLineOf(commits);
  const isWaiting = [false];
  const chosen = new Map<string, number>();
  const knownLane = (hash: string) => (mainLine.has(hash) ? 0 : chosen.get(hash));
  const freeLane = () => {
    const lane = isWaiting.indexOf(false, 1);
    return lane < 0 ? isWaiting.length : lane;
  };
  return commits.map((commit) => {
    const lane = knownLane(commit.hash) ?? freeLane();
    isWaiting[lane] = false;
    const branches = commit.parents.map((parent, index) => {
      const to = knownLane(parent) ?? (index === 0 ? lane : freeLane());
      isWaiting[to] = true;
      chosen.set(parent, to);
      return { from: lane, to };
    });
    const activeLanesAfter = [...isWaiting.keys()].filter((one) => isWaiting[one]);
    return { commit, lane, color: laneColor(lane), branches, activeLanesAfter };
  });
}
