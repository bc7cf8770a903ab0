import { parseMarkdown } from '@pelmor/document';
import { type Node, Schema } from '@tiptap/pm/model';
import { EditorState } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { buildDocument } from '../schema/buildDocument';
import { getExtensionsAndSchema } from '../usePelmorExtensionsAndSchema';
import { type FindQuery, findInText } from './findInText';
import { findMatchesInDocument } from './findMatchesInDocument';
import { findTarget } from './findTarget';
import { replaceMatches } from './replaceMatches';

const query = (term: string, options: Partial<FindQuery> = {}): FindQuery => ({
  term,
  matchCase: false,
  matchWholeWord: false,
  useRegex: false,
  ...options,
});

test.each([
  ['a.b aXb', query('a.b'), [0]],
  ['Id id', query('id', { matchCase: true }), [3]],
  ['userId id_ idé id', query('id', { matchWholeWord: true }), [15]],
  ['ids id no nod', query('id|no', { matchWholeWord: true, useRegex: true }), [4, 7]],
  ['x {{a}}', query('{{a}}', { matchWholeWord: true }), [2]],
  ['bab', query('a*', { useRegex: true }), [1]],
  ['(', query('(', { useRegex: true }), []],
])('in %s, %j is found at %j', (text, asked, starts) => {
  expect(findInText(text, asked).map(({ from }) => from)).toEqual(starts);
});

const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: { group: 'block', content: 'text*' },
    code: {
      group: 'block',
      attrs: { body: {}, importedFrom: { default: '' }, __preserved: { default: null } },
    },
    linkedBlock: { group: 'block' },
    text: {},
  },
  marks: { bold: {} },
});
const bold = (text: string) => schema.text(text, [schema.mark('bold')]);
const link = schema.node('linkedBlock');
const imported = schema.node('code', { body: 'id', importedFrom: 'other.pelm' });
const disabled = schema.node('code', { body: 'id', __preserved: { type: 'code', attrs: { body: 'id' } } });
const build = (word: string) =>
  schema.node('doc', null, [
    schema.node('paragraph', null, [schema.text(`${word} ${word} id`), bold(`s, ${word}.`)]),
    schema.node('code', { body: `${word} ids ${word}` }),
    link,
    imported,
    disabled,
  ]);
// The source links to itself.
const find = (doc: Node) =>
  findMatchesInDocument(doc, query('id', { matchWholeWord: true }), () => [imported, link]);

test('text, code and previews are searched in their order, by one rule for whole words', () => {
  expect(
    find(build('id'))
      .map(({ kind }) => kind)
      .join(),
  ).toBe('text,text,text,code,code,linked,linked,code,code');
});

test.each(['<b>$&id', ''])('replacing by "%s" keeps marks, previews and imported blocks', (replacement) => {
  const doc = build('id');
  const { tr } = EditorState.create({ doc });
  expect(replaceMatches(tr, find(doc), replacement).doc.toJSON()).toEqual(build(replacement).toJSON());
});

test('a place in the file leads to its match, whatever else of the file matches', () => {
  const { memoizedSchema } = getExtensionsAndSchema();
  const text =
    '- an **id**\n\n```pelm\n---\ntype: codeBlock\nattrs:\n  uid: id\n  body: |\n    an\n    id\n---\n```\n\nid, id';
  const document = buildDocument(parseMarkdown(text, memoizedSchema), memoizedSchema);
  const matches = findMatchesInDocument(document, query('id'), () => []);
  const places = [...text.matchAll(/id/g)].map(({ index }) => {
    const before = text.slice(0, index).split('\n');
    return { line: before.length, col: (before.at(-1)?.length ?? 0) + 1 };
  });
  expect(places.map((place) => findTarget(matches, text, place, memoizedSchema))).toEqual([
    0, -1, -1, 1, 2, 3,
  ]);
});
