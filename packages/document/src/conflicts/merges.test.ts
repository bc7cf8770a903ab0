import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { alignConflicts } from './alignConflicts';
import { checkMerge } from './checkMerge';
import { findConflicts } from './findConflicts';
import { resolveAllKeepBoth } from './resolveAllKeepBoth';
import { applyChoiceToAll } from './resolveConflicts';

let folder = '';
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'pelmor-merges-'));
});
afterAll(() => rmSync(folder, { recursive: true }));

function mergeByGit(base: string, ours: string, theirs: string, ...options: string[]): string {
  const paths = Object.entries({ ours, base, theirs }).map(([name, text]) => {
    writeFileSync(join(folder, name), text);
    return join(folder, name);
  });
  return spawnSync('git', ['merge-file', '-p', ...options, ...paths], { encoding: 'utf8' }).stdout;
}

const block = (type: string, uid: string, rest = '') =>
  `\`\`\`pelm\n---\ntype: ${type}\n${uid && `attrs:\n  uid: ${uid}\n`}${rest}---\n\`\`\`\n`;
const section = (uid: string) => block('request-separator', uid);
const request = (uid: string, url = uid) =>
  block('request', uid, `content:\n  - type: method\n    content: GET\n  - type: url\n    content: ${url}\n`);
const label = (color: number, name: string) =>
  block('request-separator', 's', `  colorIndex: ${color}\n  label: ${name}\n`);
const heading = (level: number, text: string) =>
  block('heading', 'h', `  level: ${level}\ncontent: ${text}\n`);
const table = (uid: string, ...rows: string[]) =>
  block(
    'headers-table',
    uid,
    `content:\n  - type: table\n    rows:\n${rows.map((row) => `      - row:\n          - ${row.replace('=', '\n          - ')}\n`).join('')}`,
  );
const written = (...blocks: string[]) => blocks.join('\n');

const first = [section('s1'), request('r1')];
const accept = table('', 'Accept=json');

test.each<[name: string, base: string, ours: string, theirs: string, both: string | null]>([
  [
    'sections with the same table',
    written(...first),
    written(...first, section('s2'), request('r2'), accept),
    written(...first, section('s3'), request('r3'), accept),
    written(...first, section('s2'), request('r2'), accept, section('s3'), request('r3'), accept),
  ],
  [
    'a row each',
    table('t', 'a=b'),
    table('t', 'a=b', 'c=d'),
    table('t', 'a=b', 'e=d'),
    table('t', 'a=b', 'c=d', 'e=d'),
  ],
  ['two versions of a row', table('t', 'a=b'), table('t', 'a=c'), table('t', 'a=d'), null],
  ['a level and a text', heading(1, 'Old'), heading(2, 'Old'), heading(1, 'New'), heading(2, 'New')],
  [
    'a new section, and a table for the last one',
    written(...first),
    written(...first, section('s2'), request('r2')),
    written(...first, accept),
    written(...first, accept, section('s2'), request('r2')),
  ],
  [
    'a section behind one that has gone',
    written(...first, section('s2'), request('r2')),
    written(...first),
    written(...first, section('s2'), request('r2'), section('s3'), request('r3')),
    written(...first, section('s3'), request('r3')),
  ],
  [
    'a block that one has edited and the other deleted',
    written(...first),
    first[0] ?? '',
    written(first[0] ?? '', request('r1', 'b')),
    null,
  ],
  [
    'a new table in a section that has gone',
    written(...first, section('s2'), request('r2')),
    written(...first),
    written(...first, section('s2'), request('r2'), accept),
    null,
  ],
  [
    'a new table that says the same as one that has gone',
    written(...first, section('s2'), request('r2'), table('t2', 'a=b')),
    written(...first, section('s3'), request('r3'), table('t3', 'a=b')),
    written(...first, section('s4'), request('r4')),
    written(...first, section('s3'), request('r3'), table('t3', 'a=b'), section('s4'), request('r4')),
  ],
  ['paragraphs', 'a\n\nb\n', 'a\n\nours\n\nb\n', 'a\n\ntheirs\n\nb\n', 'a\n\nours\n\ntheirs\n\nb\n'],
])('both sides are kept of %s', (_name, base, ours, theirs, both) => {
  for (const [lineEnd, ...options] of [['\n'], ['\n', '--diff3'], ['\r\n']] as const) {
    const withEnds = (text: string) => text.replaceAll('\n', lineEnd);
    const versions = { base: withEnds(base), ours: withEnds(ours), theirs: withEnds(theirs) };
    const text = mergeByGit(versions.base, versions.ours, versions.theirs, ...options);
    const aligned = alignConflicts(text, { versions });
    expect(findConflicts(aligned)).toHaveLength(1);
    for (const version of [text, aligned]) {
      const { content, skipped } = resolveAllKeepBoth(version, { versions });
      expect(skipped > 0 ? null : content).toBe(both && withEnds(both));
    }
  }
});

test('where git takes lines of a moved section for those of another, the blocks are merged anew', () => {
  const both = (id: string, url?: string) => written(section(`s${id}`), request(`r${id}`, url));
  const [base, ours, theirs] = [
    written(both('1'), both('2'), both('3')),
    written(both('3'), both('1'), both('2')),
    written(both('1'), both('2'), both('3', 'new')),
  ];
  const left = mergeByGit(base, ours, theirs);
  const wrong = alignConflicts(left, { versions: { base, ours, theirs } });
  const merged = written(both('3', 'new'), both('1'), both('2'));
  expect(resolveAllKeepBoth(wrong, { versions: { base, ours, theirs } }).content).not.toBe(merged);
  expect(alignConflicts(left, { versions: { base, ours, theirs, left } })).toBe(merged);
});

test('what was the last line keeps to the line ends of its document', () => {
  const [base, ours, theirs] = ['a\r\n', 'a\r\n\r\nours', 'a\r\n\r\ntheirs'];
  const text = mergeByGit(base, ours, theirs);
  const merged = 'a\r\n\r\nours\r\n\r\ntheirs\r\n';
  expect(resolveAllKeepBoth(text, { versions: { base, ours, theirs } }).content).toBe(merged);
});

test('a paragraph that was edited in its first save belongs to its section, which the other side has deleted', () => {
  const words = (text: string) => block('paragraph', 'p', `content: ${text}\n`);
  const [base, ours, theirs] = [
    written(section('s1'), 'Words\n', request('r1'), section('s2'), request('r2'), section('s3')),
    written(section('s3'), section('s2'), request('r2')),
    written(section('s1'), words('Edited words'), request('r1'), section('s2'), request('r2'), section('s3')),
  ];
  const left = mergeByGit(base, ours, theirs);
  const aligned = alignConflicts(left, { versions: { base, ours, theirs, left } });
  expect(applyChoiceToAll(aligned, 'current').trimStart()).toBe(ours);
});

test('an edited paragraph and one that was added behind it are both kept, each in its first save', () => {
  const words = (uid: string, text: string) => block('paragraph', uid, `content: ${text}\n`);
  const saved = (time: number, ...blocks: string[]) =>
    `---\ngeneratedAt: ${time}\n---\n\n${written(...blocks, request('r1'))}`;
  const [base, ours, theirs] = [
    written('Words\n', request('r1')),
    saved(1, words('a', 'Edited words')),
    saved(2, words('b', 'Words'), words('c', 'More')),
  ];
  const left = mergeByGit(base, ours, theirs);
  const versions = { base, ours, theirs, left };
  const { content } = resolveAllKeepBoth(alignConflicts(left, { versions }), { versions });
  expect(content).toBe(saved(1, words('a', 'Edited words'), words('c', 'More')));
});

test('conflicts in nothing but what a save adds settle themselves', () => {
  const save = (time: string, uid: string, more = '') =>
    `---\nversion: 1.0.0\ngeneratedAt: ${time}\n---\n\n${written(
      block('paragraph', uid, 'content: Words\n'),
      block('headers-table', 't', `  importedFrom: ${more}\n`).replace(/ {2}importedFrom: \n/, ''),
      label(Number(time), 'Users'),
    )}`;
  const [base, ours, theirs] = ['Words\n', save('1', 'a'), save('2', 'b', '""')];
  const text = mergeByGit(base, ours, theirs);
  expect(findConflicts(text).length).toBeGreaterThan(0);
  expect(alignConflicts(text, { versions: { base, ours, theirs } })).toBe(ours);
});

const group = (id: string, url = id) => written(section(`s${id}`), request(`r${id}`, url));
const labels = { current: 'HEAD', incoming: 'theirs' };

test.each<[name: string, base: string, ours: string, theirs: string, merged: string]>([
  [
    'a section that both have moved stands once',
    written(...['1', '2', '3', '4'].map((id) => group(id))),
    written(...['2', '3', '4', '1'].map((id) => group(id))),
    written(...['2', '1', '3', '4'].map((id) => group(id))),
    written(...['2', '3', '4', '1'].map((id) => group(id))),
  ],
  [
    'a conflict in a moved section that only one has edited is none',
    written(group('1'), group('2'), group('3')),
    written(group('3'), group('1'), group('2')),
    written(group('1'), group('2'), group('3', 'new')),
    written(group('3', 'new'), group('1'), group('2')),
  ],
  [
    'the same table without an id stays in each section',
    written(group('1'), accept, group('2'), accept, group('3')),
    written(group('3'), group('1'), accept, group('2'), accept),
    written(group('1'), accept, accept, group('2', 'new'), accept, group('3')),
    written(group('3'), group('1'), accept, accept, group('2', 'new'), accept),
  ],
  [
    'an edit of a section that the other has deleted stays a conflict',
    written(group('1'), group('2')),
    written(group('1')),
    written(group('1'), written(group('2'), accept)),
    'conflict',
  ],
  ['texts without sections stay as git leaves them', 'a\nb\nc\n', 'A\nb\nc\n', 'a\nb\nC\n', 'A\nb\nC\n'],
])('%s', (_name, base, ours, theirs, merged) => {
  const left = mergeByGit(base, ours, theirs);
  const text = checkMerge(left, { base, ours, theirs }, labels);
  expect(text).toBe(merged === 'conflict' ? left : merged);
  expect(findConflicts(text)).toHaveLength(merged === 'conflict' ? 1 : 0);
});

test('where git sees no conflict but the sides exclude each other, the user decides', () => {
  const base = written(...['1', '2', '3', '4'].map((id) => group(id)));
  const ours = written(group('2'), group('3'), group('4'), group('1', 'a'));
  const theirs = written(group('2'), group('1', 'b'), group('3'), group('4'));
  const left = written(group('2'), group('1', 'b'), group('3'), group('4'), group('1', 'a'));
  const text = checkMerge(left, { base, ours, theirs }, labels);
  expect(applyChoiceToAll(text, 'current')).toBe(ours);
  expect(applyChoiceToAll(text, 'incoming')).toBe(ours.replace('content: a', 'content: b'));
});

test('a conflict about one section leaves the sections beside it whole', () => {
  const [base, ours, theirs] = [
    written(group('1'), group('2'), group('3')),
    written(group('2'), group('3')),
    written(group('1', 'new'), group('4'), group('3')),
  ];
  const left = mergeByGit(base, ours, theirs);
  const aligned = alignConflicts(left, { versions: { base, ours, theirs, left } });
  expect(findConflicts(aligned)).toHaveLength(1);
  expect(applyChoiceToAll(aligned, 'current').trimStart()).toBe(written(group('4'), group('3')));
  expect(applyChoiceToAll(aligned, 'incoming')).toBe(theirs);
});
