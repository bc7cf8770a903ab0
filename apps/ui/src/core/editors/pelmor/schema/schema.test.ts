import {
  coreMarkTypes,
  coreNodeTypes,
  type MarkTypeSpec,
  type NodeTypeSpec,
  UNDECLARED,
} from '@pelmor/document';
import { expect, test } from 'vitest';
import { getExtensionsAndSchema } from '../usePelmorExtensionsAndSchema';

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
