import { coreNodeTypes, type NodeTypeSpec } from '@pelmor/document';
import { Node } from '@tiptap/core';
import { coreAttributes } from './coreAttributes';

function plainNode(name: keyof typeof coreNodeTypes, tag = 'div'): Node {
  const { attrs: _attrs, ...spec } = coreNodeTypes[name] as NodeTypeSpec;
  return Node.create({
    name,
    ...spec,
    addAttributes: () => coreAttributes(name),
    parseHTML: () => [{ tag: `${tag}[data-type="${name}"]` }],
    renderHTML: ({ HTMLAttributes }) => [
      tag,
      { ...HTMLAttributes, 'data-type': name },
      spec.content ? 0 : name,
    ],
  });
}

/** Core types that have no view of their own. */
export const plainNodes = [
  plainNode('runtime-variables'),
  plainNode('request-separator'),
  plainNode('missingPluginBlock'),
];
