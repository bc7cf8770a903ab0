import {
  coreMarkTypes,
  coreNodeTypes,
  firstIdsOf,
  type MarkTypeSpec,
  type NodeTypeSpec,
  parseMarkdown,
  UNDECLARED,
} from '@pelmor/document';
import { expect, test } from 'vitest';
import { getExtensionsAndSchema } from '../usePelmorExtensionsAndSchema';
import { buildDocument } from './buildDocument';

const defaultsOf = ({ attrs = {} }: NodeTypeSpec | MarkTypeSpec) =>
  Object.entries(attrs).flatMap(([name, attribute]) =>
    name === UNDECLARED ? [] : [[name, attribute.default]],
  );

const describeNodes = (specs: [string, NodeTypeSpec][]) =>
  Object.fromEntries(
    specs.map(([name, spec]) => [
      name,
      { group: spec.group, content: spec.content, inline: Boolean(spec.inline), attrs: defaultsOf(spec) },
    ]),
  );

const describeMarks = (specs: [string, MarkTypeSpec][]) =>
  specs.map(([name, spec]) => ({ name, excludes: spec.excludes, attrs: defaultsOf(spec) }));

const specsOf = <Spec>(types: Record<string, { spec: Spec }>) =>
  Object.entries(types).map(([name, { spec }]): [string, Spec] => [name, spec]);

test('the editor has the types and attributes of the document format, in their order', () => {
  const { nodes, marks } = getExtensionsAndSchema().memoizedSchema;
  expect(describeNodes(specsOf(nodes))).toEqual(describeNodes(Object.entries(coreNodeTypes)));
  expect(describeMarks(specsOf(marks))).toEqual(describeMarks(Object.entries(coreMarkTypes)));
});

test('two people who each save a document for the first time give its blocks the same ids', () => {
  const schema = getExtensionsAndSchema().memoizedSchema;
  const block = (type: string, uid: string) => `\`\`\`pelm\n---\ntype: ${type}\n${uid}---\n\`\`\`\n`;
  const text = `# Twice\n\nWords\n\nWords\n\n${block('request-separator', '')}\n${block('request-separator', '')}`;
  const idsOf = (written: string) =>
    buildDocument(parseMarkdown(written, schema), schema, written).children.map(({ attrs }) => attrs.uid);
  const ids = idsOf(text);
  expect(idsOf(text)).toEqual(ids);
  expect(new Set(ids).size).toBe(5);
  // By these a merge finds them in the text as it was.
  const nextId = firstIdsOf(text.replaceAll('\n', '\r\n'));
  expect(ids.slice(3)).toEqual([nextId('request-separator'), nextId('request-separator')]);
  // Blocks of another text may say the same, and be about something else.
  expect(idsOf(`${text}\nMore`).filter((uid) => ids.includes(uid))).toEqual([]);
  const known = block('paragraph', `attrs:\n  uid: ${ids[1]}\ncontent: Words\n`);
  expect(idsOf(`# Twice\n\n${known}\n${known}`).indexOf(ids[1])).toBe(1);
});
