import { type Node, Schema } from '@tiptap/pm/model';
import { EditorState, TextSelection } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { insertSection } from './insertSection';
import { getSectionBandColor, withDistinctNeighbours } from './sectionColors';
import { generateSectionName } from './sectionNames';
import { renumberSections } from './sectionNumbers';
import { collectSectionLabels, getSectionMeta, sectionIndexAt } from './sections';

const uid = { default: null };
const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    text: {},
    paragraph: { group: 'block', content: 'text*', attrs: { uid } },
    request: { group: 'block', attrs: { uid }, singleton: 'request' },
    'request-separator': {
      group: 'block',
      attrs: { uid, label: { default: '' }, colorIndex: { default: 0 } },
    },
  },
});

/** "S1 R1 P1" is a separator, a request and an empty paragraph, each with its word as id. */
function documentOf(words: string): Node {
  const typeOf = (word: string) => ({ S: 'request-separator', R: 'request' })[word.charAt(0)] ?? 'paragraph';
  const blocks = words.split(' ').map((word) => schema.node(typeOf(word), { uid: word, label: word }));
  return schema.node('doc', null, blocks);
}

test.each([
  ['a paragraph is added', 'S1 R1 S2 R2', 'S1 P1 R1 S2 R2', null],
  ['a section is added at the end', 'S1 R1', 'S1 R1 S2', null],
  ['a request is replaced', 'S1 R1 S2 R2', 'S1 R3 S2 R2', null],
  ['a section is inserted', 'S1 R1 S2 R2', 'S1 R1 S3 S2 R2', { 0: 0, 1: 1, 2: 3 }],
  ['a section is deleted', 'S1 R1 S2 R2', 'S2 R2', { 0: 0, 2: 1 }],
  ['sections change places', 'S1 R1 S2 R2', 'S2 R2 S1 R1', { 0: 0, 1: 2, 2: 1 }],
  ['the first section gets a name', 'R0 S1 R1', 'S2 R0 S1 R1', { 0: 1, 1: 2 }],
  ['that is undone', 'S2 R0 S1 R1', 'R0 S1 R1', { 1: 0, 2: 1 }],
  ['a separator goes above a request', 'S1 P1 R1', 'S1 P1 S2 R1', { 0: 0, 1: 2 }],
  ['two requests come into one section', 'S1 R1 S2 R2', 'S1 R1 R2', { 0: 0, 1: 1 }],
])('the numbers of sections when %s', (_, before, after, expected) => {
  const numbers = renumberSections(documentOf(before), documentOf(after));
  expect(numbers && Object.fromEntries(numbers)).toEqual(expected);
});

test('a separator belongs to the section that it starts', () => {
  const doc = documentOf('R0 S1 R1 S2');
  expect([0, 1, 2, 3, 4].map((pos) => sectionIndexAt(doc, pos))).toEqual([0, 1, 1, 2, 2]);
  expect([0, 2, 3].map((index) => getSectionMeta(doc, index))).toEqual([
    {},
    { sectionLabel: 'S2', sectionColorIndex: 0 },
    {},
  ]);
});

test.each([
  ['P1', 'S P'],
  ['R1 P1', 'S R S P'],
  ['S1 R1 P1', 'S R P S P'],
])('a new section at the end of %s gives %s', (words, expected) => {
  const doc = documentOf(words);
  const { tr } = EditorState.create({ doc, selection: TextSelection.atEnd(doc) });
  insertSection(tr);
  const letters = tr.doc.children.map(({ type }) =>
    type.name === 'request-separator' ? 's' : type.name.charAt(0),
  );
  expect(letters.join(' ').toUpperCase()).toBe(expected);
  expect(tr.selection.from).toBe(tr.doc.content.size - 1);
  const labels = collectSectionLabels(tr.doc);
  expect(new Set(labels).size).toBe(letters.filter((letter) => letter === 's').length);
});

test.each([[[0]], [[2, 2, 5]], [Array(30).fill(-1)]])(
  'neighbours among %j get colours of their own',
  (colors) => {
    const distinct = withDistinctNeighbours(colors);
    expect(distinct.filter((color, index) => color === (distinct[index - 1] ?? 0))).toEqual([]);
    expect(withDistinctNeighbours(distinct)).toBe(distinct);
  },
);

test('where a section between two others is deleted, the next one alone gets another colour', () => {
  const colors = withDistinctNeighbours([1, 1, 3, 4]);
  expect([colors[1] === 1, colors.toSpliced(1, 1)]).toEqual([false, [1, 3, 4]]);
});

test('sections without a saved colour look as before when one is added below them', () => {
  const added = withDistinctNeighbours([-1, -1, -1, 7]);
  expect(added.slice(0, 2)).toEqual(withDistinctNeighbours([-1, -1, -1]).slice(0, 2));
  expect(added).not.toContain(0);
});

test('colours go round the palette', () => {
  expect(getSectionBandColor(10)).toBe('rgba(107, 163, 214, 0.6)');
});

test('every name is used once before sections are numbered', () => {
  const names: string[] = [];
  while (names.length < 189) names.push(generateSectionName(names).toUpperCase());
  expect(new Set(names).size).toBe(189);
  expect(names.filter((name) => name.startsWith('REQUEST '))).toEqual(['REQUEST 189']);
});
