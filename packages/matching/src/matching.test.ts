/*
 * Pins down where words begin, which parts of a text a pattern matches and with what degree, and
 * how whole paths rank. The matcher runs on single texts first; the ranking test then puts one
 * shared list of paths through scorePathList, with and without a current folder.
 */
import { expect, test } from 'vitest';
import { isWordStart, nextWordBoundary } from './characters';
import { FuzzyPatternMatcher, type MatchFragment } from './FuzzyPatternMatcher';
import { proximityBonus, scorePathList } from './scorePaths';

/**
 * Null stays null, so a row can tell no match from a match without fragments, which "* " gives.
 */
const spans = (fragments: MatchFragment[] | null) =>
  fragments?.map(({ startOffset, endOffset }) => [startOffset, endOffset]) ?? null;

// Offsets end just after the last matched character: [5, 8] is "erv" in "UserService". A row
// without a fourth value leaves the degree unchecked.
test.each([
  ['* erv', 'UserService', null],
  ['*erv', 'UserService', [[5, 8]]],
  ['* ser', 'UserService', [[4, 7]], 1000],
  ['* us', 'UserService', [[0, 2]], 1001],
  [
    '* US',
    'UserService',
    [
      [0, 1],
      [4, 5],
    ],
    1101,
  ],
  [
    '* uS',
    'UserService',
    [
      [0, 1],
      [4, 5],
    ],
    1050,
  ],
  [
    '* uSe',
    'UserService',
    [
      [0, 1],
      [4, 6],
    ],
    1050,
  ],
  ['* use', 'UserService', [[0, 3]], 1001],
  [
    '* fb',
    'foo_bar',
    [
      [0, 1],
      [4, 5],
    ],
  ],
  ['* fb', 'foobar', null],
  ['* 12', 'file13', null],
  ['* 12', 'file12', [[4, 6]]],
  ['* foo ', 'foo bar', [[0, 4]]],
  ['* foo ', 'foobar', null],
  ['* ', 'anything', [], 0],
  ['*  ', 'a b', [[1, 2]]],
  ['*  ', 'ab', null],
  ['é', 'É', null],
  ['abc', 'ab', null],
  [`* ${'ab'.repeat(60)}`, 'ab'.repeat(60), [[0, 120]]],
  // Without a memory of what failed, it runs for hours.
  [`* ${'a'.repeat(30)}z`, `${'1AA-a'.repeat(30)}xz`, null],
])('%j in %j', (pattern, text, expected, degree?: number) => {
  const matcher = new FuzzyPatternMatcher(pattern);
  const found = matcher.match(text);
  expect(spans(found)).toEqual(expected);
  if (degree !== undefined) expect(matcher.matchingDegree(text, false, found ?? [])).toBe(degree);
});

test('words begin at humps, digits and after signs', () => {
  const starts = (text: string) => [...text].flatMap((_, at) => (isWordStart(text, at) ? at : []));
  expect(starts('XMLParser')).toEqual([0, 3]);
  expect(starts('my_file2')).toEqual([0, 3, 7]);
  // In "XMLParser" the capitals run to 4 and a letter follows, so the boundary falls back to 3; in
  // "parseJSON" they run to the end, 9.
  expect([nextWordBoundary('XMLParser', 0), nextWordBoundary('parseJSON', 5)]).toEqual([3, 9]);
  expect([nextWordBoundary('file123', 4), nextWordBoundary('parseJSON', 0)]).toEqual([7, 5]);
});

const paths = ['src/UserService.pelm', 'src/users/index.pelm', 'docs/usage.md', 'bus.pelm', 'src/music.pelm'];
/**
 * Scores come back in the order of the paths, so each must get its path before filtering and
 * sorting move it.
 */
const ranked = (query: string, currentFolder?: string) =>
  scorePathList(query, paths, currentFolder)
    .map((match, index) => ({ ...match, path: paths[index] }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score);

test('file names come before folders, and near files before far ones', () => {
  expect(ranked('us').map(({ path }) => path)).toEqual([paths[2], paths[0], paths[1]]);
  expect(ranked('us')[2]?.pathFragments).toEqual([{ startOffset: 4, endOffset: 6 }]);
  // From "src" the nearness is 500 for UserService, 400 for users/index and 300 for docs: enough
  // to swap the two name matches, too little to lift the folder match.
  expect(ranked('us', 'src').map(({ path }) => path)).toEqual([paths[0], paths[2], paths[1]]);
  expect(ranked('src/us')).toMatchObject([
    { path: paths[0], pathFragments: [{ endOffset: 4 }], filenameFragments: [{ endOffset: 2 }] },
    { path: paths[1], pathFragments: [{ endOffset: 6 }], filenameFragments: [] },
  ]);
  expect(proximityBonus('src/a', 'src/b/y.pelm')).toBe(300);
  const [exact, similar] = scorePathList('api/user.pelm', ['api/user.pelm', 'api/users.pelm']);
  expect(exact?.score).toBeGreaterThan(similar?.score ?? 0);
});
