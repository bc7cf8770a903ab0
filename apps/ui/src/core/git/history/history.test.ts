import { expect, test } from 'vitest';
import {
  authorInitials,
  buildCommitWebUrl,
  formatRelativeDate,
  parseCoAuthors,
  parseCommitRefs,
  reflowCommitMessage,
} from './commitTexts';
import { computeCommitGraph } from './computeCommitGraph';

// A commit is its letter, then those of its parents. A row is its lane, those of its edges, those that go on, those that
// join it.
test.each([
  ['MAF FG AB GB B', ['0 01 01', '1 1 01', '0 0 01', '1 0 0', '0  ']],
  ['MAXY XP YP PA AZ', ['0 012 012', '1 1 012', '2 1 01', '1 0 0', '0 0 0']],
  ['MAX XA ABY YB B', ['0 01 01', '1 0 0', '0 01 01', '1 0 0', '0  ']],
  ['MAX XC AB BC CDY YD D', ['0 01 01', '1 1 01', '0 0 01', '0 0 01', '0 01 01 1', '1 0 0', '0  ']],
])('the lanes of the history %s', (history, rows) => {
  const commits = history.split(' ').map(([hash = '', ...parents]) => ({
    hash,
    parents,
    shortHash: '',
    message: '',
    author: '',
    date: '',
    refs: '',
  }));
  const drawn = computeCommitGraph(commits).map(({ lane, branches, activeLanesAfter, joiningLanes }) =>
    [lane, branches.map(({ to }) => to).join(''), activeLanesAfter.join(''), ...joiningLanes].join(' '),
  );
  expect(drawn).toEqual(rows);
});

test('the refs of a commit become badges', () => {
  expect(parseCommitRefs('')).toEqual([]);
  expect(parseCommitRefs('HEAD -> main, origin/main, origin/HEAD, tag: 1.0, topic')).toEqual([
    { name: 'main', kind: 'head' },
    { name: 'origin/main', kind: 'remote' },
    { name: '1.0', kind: 'tag' },
    { name: 'topic', kind: 'branch' },
  ]);
});

test.each([
  ['git@github.com:a/b.git', 'GitHub', 'https://github.com/a/b/commit/H'],
  ['https://***:***@gitlab.example/a/b/c.git/', 'GitLab', 'https://gitlab.example/a/b/c/-/commit/H'],
  ['https://bitbucket.org/a/b', 'Bitbucket', 'https://bitbucket.org/a/b/commits/H'],
  ['ssh://git@code.example:2222/a/b.git', 'code.example', 'https://code.example/a/b/commit/H'],
  ['/srv/a.git', undefined, undefined],
  ['file://host/a.git', undefined, undefined],
])('the page of a commit on %s', (remote, provider, url) => {
  expect(buildCommitWebUrl(remote, 'H')).toEqual(url ? { provider, url } : null);
});

test('a message is reflowed, and names its co-authors once', () => {
  const body = 'One\r\n  two\n- item\n\n\nCo-Authored-By: Bo B <b@x>\nco-authored-by: Again <b@x>';
  expect(reflowCommitMessage(body)).toBe(
    'One two\n- item\n\nCo-Authored-By: Bo B <b@x>\nco-authored-by: Again <b@x>',
  );
  expect(parseCoAuthors(body)).toEqual([{ name: 'Bo B', email: 'b@x' }]);
  expect(['ada', 'a.b c', ' '].map(authorInitials)).toEqual(['AD', 'AC', '?']);
});

test.each([
  [45, 'now'],
  [90, '1 minute ago'],
  [90_000, 'yesterday'],
  [-90, 'in 1 minute'],
])('a commit %d seconds old', (seconds, phrase) => {
  expect(formatRelativeDate('1970-01-01T00:00:00Z', seconds * 1000, 'en')).toBe(phrase);
});
