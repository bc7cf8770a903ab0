import { expect, test } from 'vitest';
import { parseMarkdown } from '../parseMarkdown';
import { diffFrontMatter } from '../text/diffFrontMatter';
import { groupConflictsByBlock } from './groupConflictsByBlock';
import { shownConflicts } from './mergeDocuments';
import { conflictSideLabels, findOpenMarkers, parseConflictMarkers } from './parseConflictMarkers';
import { keepBothWhereSafe, resolveAllKeepBoth } from './resolveAllKeepBoth';
import { applyChoicesByIndex, applyChoiceToAll } from './resolveConflicts';
import { validatePelmFile } from './validatePelmFile';

const hunk = (current: string, incoming: string) =>
  `<<<<<<< ours\n${current}=======\n${incoming}>>>>>>> theirs\n`;
const block = (yaml: string) => `\`\`\`pelm\n---\n${yaml}---\n\`\`\`\n`;
const crlf = (text: string) => text.replaceAll('\n', '\r\n');

test.each([
  ['a longer underline', hunk('Title\n========\na\n', 'b\n'), 'current', 'Title\n========\na\n'],
  ['the ancestor', hunk('a\n||||||| base\nold\n', 'b\n'), 'both', 'a\n\nb\n'],
  ['markers after the separator', hunk('a\n', '|||||||\n=======\n'), 'incoming', '|||||||\n=======\n'],
  ['an empty side', `x\n${hunk('', 'b\n')}y`, 'current', 'x\ny'],
  ['a blank line that is there', hunk('a\n\n', 'b\n'), 'both', 'a\n\nb\n'],
  ['CR LF', crlf(hunk('a\n', 'b\n')), 'both', crlf('a\n\nb\n')],
  ['byte-order marks', hunk('\uFEFFa\n', '\uFEFFb\n'), 'both', '\uFEFFa\n\nb\n'],
  ['no separator', `<<<<<<<\na\n>>>>>>>\n${hunk('b\n', 'c\n')}`, 'current', '<<<<<<<\na\n>>>>>>>\nb\n'],
  ['no closing line', '<<<<<<<\na\n=======\nb\n', 'current', '<<<<<<<\na\n=======\nb\n'],
] as const)('resolving with %s', (_name, text, choice, resolved) => {
  expect(applyChoiceToAll(text, choice)).toBe(resolved);
});

test('a hunk without a choice keeps every byte', () => {
  const kept = crlf(hunk('a\n||||||| base\nold\n', 'b\n'));
  const text = `${kept}x\n${hunk('c\n', 'd\n')}`;
  expect(applyChoicesByIndex(text, new Map([[1, 'both']]), false)).toBe(`${kept}x\nc\nd\n`);
  expect(conflictSideLabels(parseConflictMarkers(text))).toEqual({ current: 'ours', incoming: 'theirs' });
});

test.each([
  [hunk('a\n', 'b\n'), 1],
  ['a\r\n>>>>>>>\r\n', 1],
  [`<<<<<<< x\n${hunk('', '')}>>>>>>> y`, 3],
  ['Heading\n=======\n<<<<<<<<\na >>>>>>> b', 0],
])('%j has %i open markers', (text, count) => {
  expect(findOpenMarkers(text)).toHaveLength(count);
});

const [A, B] = [hunk('a: 1\n', 'a: 2\n'), hunk('b: 1\n', 'b: 2\n')];

test.each([
  ['one paragraph', `${A}x\n${B}`, ['0,1']],
  ['two paragraphs', `${A}\n${B}`, ['0', '1']],
  ['a block with a blank line', block(`${A}\n${B}`) + A, ['0,1 fenced', '2']],
  ['code, then prose', `x\n\`\`\`js\n${A}\n${B}\`\`\`\n${A}`, ['0,1 fenced', '2']],
  ['an empty current side', `${hunk('', 'x\n')}y\n${A}`, ['0,1']],
  ['front matter', `---\n${A}\n${B}---\n${A}`, ['0,1 metadata', '2']],
  ['a rule and no front matter', `---\n${A}`, ['0']],
])('groups in %s', (_name, text, groups) => {
  for (const written of [text, crlf(text)]) {
    const found = groupConflictsByBlock(written).map(
      ({ indices, metadata, fenced }) => `${indices}${metadata ? ' metadata' : ''}${fenced ? ' fenced' : ''}`,
    );
    expect(found).toEqual(groups);
  }
});

const good = block('type: paragraph\n');

test.each([
  [crlf(good + good), true, 0],
  [good + block('type: [\n') + block('a: 1\na: 2\n'), false, 2],
  [good + good.slice(0, -4), false, 1],
  [good.slice(0, -4) + good, false, 1],
  [block(A), false, 0],
])('%j is valid: %s', (text, valid, invalidBlocks) => {
  expect(validatePelmFile(text)).toMatchObject({ valid, invalidBlocks });
});

test('both sides are kept only in prose that stays valid', () => {
  const others = `---\n${A}---\n\n${block(`type: paragraph\n${hunk('# a\n', '# b\n')}`)}\n${hunk('x\n', block('['))}\n`;
  expect(resolveAllKeepBoth(others + hunk('The first\n', 'The second\n'))).toEqual({
    content: `${others}The first\n\nThe second\n`,
    skipped: 3,
  });
  const moved = block('attrs:\n  uid: a\n');
  expect(resolveAllKeepBoth(`${hunk('', `# A\n\n${moved}\n`)}# B\n\n# A\n\n${moved}`).skipped).toBe(1);
  // Two first saves have given one block two ids.
  const [ours = '', theirs = ''] = ['a', 'b'].map((id) =>
    block(`type: note\nattrs:\n  uid: 053239f3-b00a-8a63-842a-bbda130e964${id}\n  name: ${id} apple tree\n`),
  );
  expect(resolveAllKeepBoth(hunk(ours, theirs)).skipped).toBe(1);
  // One side has deleted the section into which the other has moved a block.
  const section = (...blocks: string[]) =>
    ['request-separator', ...blocks].map((type) => block(`type: ${type}\n`));
  const [request = '', body = ''] = ['/orders', 'a long body'].map(
    (text) => `request\nattrs:\n  text: ${text}`,
  );
  const sides = [section(request, body), [...section('request', body), ...section(request)]];
  const [current = '', incoming = ''] = sides.map((blocks) => blocks.join('\n'));
  expect(resolveAllKeepBoth(hunk(current, incoming)).skipped).toBe(1);
});

test('keeping both sides of one conflict leaves another alone that repeats a block', () => {
  const [kept, added] = ['a', 'b'].map((uid) => block(`type: request\nattrs:\n  uid: ${uid}\n`));
  const rest = `\n${hunk(kept ?? '', added ?? '')}\n${kept}`;
  expect(keepBothWhereSafe(hunk('one\n', 'two\n') + rest, [0])).toBe(`one\n\ntwo\n${rest}`);
});

test('blocks that two people added become one hunk; two versions of a block stay as they are', () => {
  const side = (n: number) => [
    block(`type: note\nattrs:\n  uid: same\n  a: ${n}\n`),
    `# ${n}\n`,
    ...['a', 'b'].map((uid) =>
      block(`type: note\nattrs:\n  uid: ${uid}${n}\n  name: ${n === 1 ? 'apples' : 'pears'}\n`),
    ),
    'End\n',
  ];
  const [ours, theirs] = [side(1), side(2)];
  const base = [block('type: note\nattrs:\n  uid: same\n  a: 0\n'), 'End\n'].join('\n');
  const woven = (uid: string) =>
    block(
      `type: note\nattrs:\n${hunk(`  uid: ${uid}1\n`, `  uid: ${uid}2\n`)}${hunk('  name: apples\n', '  name: pears\n')}`,
    );
  const left = [
    block(`type: note\nattrs:\n  uid: same\n${hunk('  a: 1\n', '  a: 2\n')}`),
    hunk('# 1\n', '# 2\n'),
    woven('a'),
    woven('b'),
    'End\n',
  ].join('\n');
  const versions = { base, ours: ours.join('\n'), theirs: theirs.join('\n'), left };
  const shown = [
    hunk(ours[0] ?? '', theirs[0] ?? ''),
    hunk(ours.slice(1, 4).join('\n'), theirs.slice(1, 4).join('\n')),
    'End\n',
  ];
  expect(shownConflicts(left, versions)).toBe(shown.join('\n'));
});

test('front matter is compared key by key, as text', () => {
  expect(diffFrontMatter('---\na: 1\nb: [x]\n---\n', crlf('---\nc: d\na: "1"\n---\n'))).toEqual([
    { key: 'b', before: '["x"]' },
    { key: 'c', after: 'd' },
  ]);
});

test('with a cache, a variant reads as without, and shares the nodes of what is the same', () => {
  const cache = new Map();
  const text = (word: string) => `# Title\n\n- a\n\n  b\n\n${word}\n\n${good}\nEnd\n`;
  const [one, other] = ['One', 'Other'].map((word) => parseMarkdown(text(word), undefined, cache).content);
  expect(other).toEqual(parseMarkdown(text('Other')).content);
  expect(other?.map((node, index) => node === one?.[index])).toEqual([true, true, false, true, true]);
});
