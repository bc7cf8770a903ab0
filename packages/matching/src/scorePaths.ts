/*
 * Scores each path with one matcher made from the query, and keeps the order of the paths. Without
 * a slash in the query the file name is tried alone first, and the whole path only if that fails.
 * Nearness to the current folder is added to matches only, so a miss stays at 0.
 */
import { FuzzyPatternMatcher, type MatchFragment, MatchingMode } from './FuzzyPatternMatcher';

/**
 * Far above the 500 that nearness can add, so a near folder alone doesn't lift a path match over a
 * name match.
 */
const FILENAME_MATCH_BONUS = 10_000;
const IN_FILENAME_BONUS = 100;

export interface PathMatch {
  /** 0 when the path does not match. */
  score: number;
  pathFragments: MatchFragment[];
  filenameFragments: MatchFragment[];
}

/**
 * Gives fresh lists on each call, since scorePathMatch pushes into them.
 */
const noMatch = (): PathMatch => ({ score: 0, pathFragments: [], filenameFragments: [] });

/** Scores project-relative paths with "/"; files near the folder that the user works in come first. */
export function scorePathList(query: string, paths: string[], currentFolder?: string): PathMatch[] {
  const matcher = new FuzzyPatternMatcher(`* ${query}`, MatchingMode.IGNORE_CASE);
  const filenameOnly = !query.includes('/');
  return paths.map((path) => scorePathMatch(matcher, path, filenameOnly, currentFolder));
}

export function scorePathMatch(
  matcher: FuzzyPatternMatcher,
  path: string,
  filenameOnly: boolean,
  currentFolder?: string,
): PathMatch {
  const nameStart = path.lastIndexOf('/') + 1;
  const nearness = currentFolder === undefined ? 0 : proximityBonus(currentFolder, path);
  if (filenameOnly) {
    const name = path.slice(nameStart);
    const filenameFragments = matcher.match(name);
    if (filenameFragments) {
      const degree = matcher.matchingDegree(name, false, filenameFragments);
      return { score: degree + FILENAME_MATCH_BONUS + nearness, pathFragments: [], filenameFragments };
    }
  }
  const fragments = matcher.match(path);
  if (!fragments) return noMatch();
  const result = { ...noMatch(), score: matcher.matchingDegree(path, false, fragments) + nearness };
  // A fragment across the border is cut in two: 0 to 6 in "src/UserService.pelm", whose name
  // starts at 4, gives 0 to 4 in the path and 0 to 2 in the name.
  for (const { startOffset, endOffset } of fragments) {
    if (startOffset < nameStart) {
      result.pathFragments.push({ startOffset, endOffset: Math.min(endOffset, nameStart) });
    }
    if (endOffset > nameStart) {
      const start = Math.max(startOffset - nameStart, 0);
      result.filenameFragments.push({ startOffset: start, endOffset: endOffset - nameStart });
    }
  }
  // Once: a name that matches in pieces is no better than one that matches whole.
  if (result.filenameFragments.length > 0) result.score += IN_FILENAME_BONUS;
  return result;
}

/** 500 in the same folder, 100 less for every folder on the way. */
export function proximityBonus(currentFolder: string, path: string): number {
  // Without empty parts, "" stands for the project's root and a slash at the end changes nothing.
  const here = currentFolder.split('/').filter(Boolean);
  const there = path.split('/').slice(0, -1);
  let shared = 0;
  while (shared < here.length && here[shared] === there[shared]) shared += 1;
  // From "src/a" to "src/b/y.pelm" it is 2 + 2 - 2 = 2 steps, so 300; from five steps on it stays
  // 0.
  return Math.max(0, 500 - 100 * (here.length + there.length - 2 * shared));
}
