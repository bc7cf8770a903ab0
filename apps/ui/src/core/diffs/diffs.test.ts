import type { BlockNode, FileBlobInfo } from '@pelmor/contract';
import { coreSchema, createDocumentSchema, diffSequences, type ParseCache } from '@pelmor/document';
import { Schema } from '@tiptap/pm/model';
import { expect, test } from 'vitest';
import { requestTypes } from '../../plugins/blockRegistries';
import { classifyBlobs } from '../blobs/classifyBlobs';
import { compareVersions, computeBlockDiff } from './blocks/computeBlockDiff';
import { findOwnWords } from './blocks/createWordDiffExtension';
import { parseDiffBlocks } from './blocks/parseDiffBlocks';
import { conflictCards, conflictCardTitle, nameOfBlock } from './conflict/conflictCards';
import { diffRows } from './lines/diffRows';

test.each([
  ['xabcy', 'xdey', 'split', 'xx a/d b/e c/ yy'],
  ['xabcy', 'xdey', 'unified', 'xx a/ b/ c/ /d /e yy'],
  ['aqbrc', 'bscat', 'split', 'a/ q/ bb r/s cc /a /t'],
  ['', 'ab', 'split', '/a /b'],
  ['aa', 'aaa', 'unified', 'aa aa /a'],
] as const)('the rows from %j to %j, %s', (first, second, mode, expected) => {
  const { count, at } = diffRows(diffSequences([...first], [...second], { timeout: 10_000 }), mode);
  const rows = Array.from({ length: count }, (_, row) => {
    const { base = -1, compare = -1, isChanged } = at(row);
    return [first.charAt(base), second.charAt(compare)].join(isChanged ? '/' : '');
  });
  expect(rows.join(' ')).toBe(expected);
});

test('after the time limit, the differing stretch is removed and added whole', () => {
  const lines = Array.from({ length: 20_000 }, (_, line) => String(line));
  const stretches = diffSequences(['a', ...lines, 'z'], ['a', ...lines.toReversed(), 'z'], { timeout: 10 });
  expect(stretches.map(({ baseCount, compareCount }) => [baseCount, compareCount])).toEqual([
    [1, 1],
    [20_000, 20_000],
    [1, 1],
  ]);
});

/** "words#id/color" */
function paragraph(written: string): BlockNode {
  const [text, uid, colorIndex] = written.split(/[#/]/);
  return { type: 'paragraph', attrs: { uid, colorIndex }, content: [{ type: 'text', text }] };
}
const words = (...blocks: BlockNode[]) => blocks.map((block) => block.content?.[0]?.text).join();

test.each([
  ['ids alone', ['a#1'], ['a#2'], ['= a']],
  ['one id', ['a#1'], ['b#1'], ['a ~ b']],
  ['other ids', ['alpha beta#1'], ['alpha beta c#2'], ['-alpha beta +alpha beta c']],
  ['similar words', ['x', 'alpha beta'], ['x', 'alpha beta gamma'], ['= x', 'alpha beta ~ alpha beta gamma']],
  ['equally similar blocks', ['alpha a', 'alpha b'], ['alpha c'], ['-alpha a +', 'alpha b ~ alpha c']],
  ['a new colour', ['a#1/2'], ['a#1/3'], ['= a']],
  ['pairs that would cross', ['a#1', 'b#2'], ['d#2', 'c#1'], ['-a +', 'b ~ d', '- +c']],
])('blocks with %s', (_name, first, second, expected) => {
  const sections = computeBlockDiff(first.map(paragraph), second.map(paragraph)).map((section) => {
    if (section.kind === 'unchanged') return `= ${words(...section.blocks)}`;
    if (section.kind === 'modified') return `${words(section.before)} ~ ${words(section.after)}`;
    return `-${words(...section.removed)} +${words(...section.added)}`;
  });
  expect(sections).toEqual(expected);
});

test('each side highlights its own words, across blocks, and no white space', () => {
  const schema = new Schema({
    nodes: { doc: { content: 'paragraph+' }, paragraph: { content: 'text*' }, text: {} },
  });
  const doc = (...texts: string[]) => schema.nodeFromJSON({ type: 'doc', content: texts.map(paragraph) });
  const [older, newer] = [doc('a  b', 'keep old end'), doc('a b', 'keep new end', 'more')];
  expect(findOwnWords(older, newer, 'current').map(({ from, to }) => older.textBetween(from, to))).toEqual([
    'old',
  ]);
  expect(findOwnWords(newer, older, 'added').map(({ from, to }) => newer.textBetween(from, to))).toEqual([
    'new',
    'more',
  ]);
});

const hunk = (current: string, incoming: string) => `<<<<<<<\n${current}\n=======\n${incoming}\n>>>>>>>\n`;
const quote = (lines: string) => `\`\`\`pelm\n---\ntype: paragraph\n${lines}---\n\`\`\`\n`;
const request = (url: string) =>
  `\`\`\`pelm\n---\ntype: request\ncontent:\n  - type: url\n    content: http://localhost/${url}\n---\n\`\`\`\n`;
const newSection = (url: string) =>
  `\`\`\`pelm\n---\ntype: request-separator\n---\n\`\`\`\n\n${request(url)}`;
const identified = (text: string) => quote(`attrs:\n  uid: a\ncontent: ${text}\n`);
const schema = createDocumentSchema({
  request: { group: 'block' },
  url: {},
  'headers-table': { group: 'block' },
});
requestTypes.add('request');
const cardsOf = (text: string, cache: ParseCache = new Map()) =>
  conflictCards(text, (version) => parseDiffBlocks(version, schema, cache));

test.each([
  [hunk('Apples', 'Pears'), { title: 'Text', canKeepBoth: true, incomingValid: true }],
  [hunk('# Green apples', '# Red apples'), { title: 'Heading', canKeepBoth: false }],
  [hunk('```\nApples\n```', 'Pears'), { title: 'CodeBlock', canKeepBoth: true }],
  [hunk(newSection('orders'), newSection('users')), { canKeepBoth: true }],
  [hunk(`${newSection('orders')}\nA note`, `${newSection('users')}\nA note`), { canKeepBoth: false }],
  [hunk(request('orders'), request('users')), { canKeepBoth: false }],
  [quote(hunk('content: Apples', 'content: Pears')), { canKeepBoth: false, incomingValid: true }],
  [quote(hunk('content: Apples', 'content: [')), { canKeepBoth: false, incomingValid: false }],
  [
    `\`\`\`pelm\n---\ntype: paragraph\n${hunk('content: Apples\n---\n```', 'content: Pears\n---\n```')}`,
    { canKeepBoth: false, incomingValid: true },
  ],
  [`---\n${hunk('a: 1', 'a:  1')}---\nText`, { title: 'Block', metadata: [], canKeepBoth: false }],
  [
    `${newSection('orders')}\n${newSection('users').replace('---\n```\n', `attrs: { label: Users }\n---\n\`\`\`\n\n${hunk('Apples', 'Pears')}`)}`,
    { title: 'Text', request: 'Users · http://localhost/users' },
  ],
  [
    `${newSection('orders')}\n${hunk('', 'Pears\n')}\n${newSection('users')}`,
    { request: 'http://localhost/orders' },
  ],
  [
    `${newSection('orders')}\n${hunk('', `\n\n\n${newSection('users')}`)}`,
    { title: 'Request separator', request: 'http://localhost/users' },
  ],
  [
    `${newSection('orders')}\nPears\n\n${newSection('users')}\n${hunk('Pears\n', 'Apples\n')}${newSection('items')}`,
    { title: 'Text', request: 'http://localhost/users' },
  ],
])('the card of %j', (text, expected) => {
  const views = cardsOf(text)?.map(({ readView }) => readView());
  expect(views?.map((view) => ({ ...view, title: conflictCardTitle(view.sections) }))).toMatchObject([
    expected,
  ]);
});

/** A section with a team's headers. */
const ofTeam = (url: string, token = 'team') =>
  `${newSection(url)}\n\`\`\`pelm\n---\ntype: headers-table\ncontent:\n  - type: table\n    rows:\n      - row: [Token, ${token}]\n      - row: [Accept, json]\n---\n\`\`\`\n`;

test.each([
  ['a request at another address', request('orders'), request('users'), 'modified'],
  ['two in the place of one', request('orders'), `${request('users')}\n${request('items')}`, 'changed'],
  [
    'one in the place of one that has moved',
    `${request('orders')}\nOne\n\nTwo`,
    `${request('users')}\nOne\n\nTwo\n\n${newSection('orders')}`,
    'changed unchanged changed',
  ],
  ['other prose', 'Apples', 'Pears', 'changed'],
  [
    'a new request above one with the same headers, which has got another token',
    ofTeam('orders'),
    ofTeam('payments') + ofTeam('orders', 'mine'),
    'changed unchanged modified',
  ],
  ['a request less', ofTeam('orders') + ofTeam('users'), ofTeam('users'), 'changed unchanged'],
  [
    'a block that could not be read',
    request('[').replace('http', '[') + ofTeam('orders'),
    request('items') + ofTeam('orders', 'mine'),
    'changed unchanged modified',
  ],
])('the differences of two versions with %s', (_name, older, newer, expected) => {
  const sections = compareVersions(older, newer, (text) => parseDiffBlocks(text, schema));
  expect(sections.map(({ kind }) => kind).join(' ')).toBe(expected);
});

test('a card shows a request below its own separator, though the next one has the same', () => {
  const [card] = cardsOf(ofTeam('users') + hunk(ofTeam('orders').trim(), '') + ofTeam('items')) ?? [];
  const removed = card?.readView().sections.map((section) => 'removed' in section && section.removed);
  expect(removed).toMatchObject([
    [{ type: 'request-separator' }, { type: 'request' }, { type: 'headers-table' }],
  ]);
});

test('a card names the blocks that a side has deleted, and none that it has elsewhere', () => {
  const [old, edited] = [identified('Old'), identified('Edited')];
  const deletedIn = (text: string) =>
    conflictCards(text, (version) => parseDiffBlocks(version, coreSchema), old)?.map((card) =>
      card.readView().deleted.current.map(nameOfBlock),
    );
  expect(deletedIn(hunk('', edited))).toEqual([['Text "Edited"']]);
  expect(deletedIn(`${hunk('', edited)}\nPears\n\n${old}`)).toEqual([[]]);
  expect(deletedIn(hunk('Other words', edited))).toEqual([[]]);
});

test('a broken current side has no cards', () => {
  expect(cardsOf(quote(hunk('content: [', 'content: Pears')))).toBeNull();
});

test.each([
  [{ size: 2_097_152 }, 'text'],
  [{ size: 2_097_153 }, 'tooLarge'],
  [{ size: 30e6, category: 'image' }, 'binary'],
  [{ binary: true, exists: false }, 'text'],
  [{ dataUrl: 'data:' }, 'image'],
])('a version with %j is shown as %s', (fields, kind) => {
  expect(classifyBlobs(null, { exists: true, size: 1, category: 'text', ...fields } as FileBlobInfo)).toBe(
    kind,
  );
});
