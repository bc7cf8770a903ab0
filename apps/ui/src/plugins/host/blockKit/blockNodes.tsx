// biome-ignore-all lint/correctness/noComponentHookFactories: each is made once, with its node type
import { stringifyExactJson } from '@pelmor/engine';
import type { BlockKit, BlockNodeOptions, BlockViewProps, LineField } from '@pelmor/sdk/ui';
import { type Attributes, Node, type NodeConfig } from '@tiptap/core';
import { RequestBlockHeader } from '../../../core/editors/pelmor/blocks/RequestBlockHeader';
import { blockView } from '../../../core/editors/pelmor/views/blockView';
import { RequestRunButton } from '../../../core/request-engine/RequestRunButton';
import { getNodeDisplayName } from '../../blockRegistries';

/**
 * A block with a filled importedFrom is locked even in an editable editor. An empty, null or
 * missing one leaves the decision to the editor.
 */
export const isReadOnly: BlockKit['isReadOnly'] = ({ editor, node }) =>
  !editor.options.editable || Boolean(node.attrs.importedFrom);

/** In HTML each is JSON: the framework's own reading would turn the body "1.0" into a number. */
function attributesOf(defaults: Record<string, unknown>): Attributes {
  const entries = Object.entries(defaults).map(([name, value]): [string, Attributes[string]] => {
    // HTML attribute names have no case, so "bodyType" is written to and read from
    // "data-bodytype". Names that differ only in case would share one key.
    const key = `data-${name.toLowerCase()}`;
    const parseHTML = (element: HTMLElement) => {
      try {
        // A missing attribute gives null, as does text that isn't JSON, and the framework then
        // uses the attribute's default.
        return JSON.parse(element.getAttribute(key) ?? 'null');
      } catch {
        return null;
      }
    };
    const renderHTML = (attrs: Record<string, unknown>) => ({ [key]: stringifyExactJson(attrs[name]) });
    return [name, { default: value, parseHTML, renderHTML }];
  });
  return Object.fromEntries(entries);
}

/**
 * The settings that the three node builders share. A node without content is an atom, and its HTML
 * leaves out the 0 that marks the place for children, which ProseMirror refuses in a leaf.
 */
const basics = (name: string, content?: string, attributes = {}): NodeConfig => ({
  name,
  content,
  atom: !content,
  // Backspace and Delete at an edge would join prose to a request.
  isolating: true,
  // importedFrom comes last, so a block's own attributes can't change its default.
  addAttributes: () => attributesOf({ ...attributes, importedFrom: '' }),
  parseHTML: () => [{ tag: `div[data-type="${name}"]` }],
  renderHTML: ({ HTMLAttributes }) => [
    'div',
    { ...HTMLAttributes, 'data-type': name },
    ...(content ? [0] : []),
  ],
});

export function blockNode(options: BlockNodeOptions): Node {
  const { name, content, attributes, isPart = false, title, Actions, Body, bodyHeight } = options;
  const Header = (properties: BlockViewProps) => (
    <RequestBlockHeader
      title={title ?? getNodeDisplayName(name) ?? name}
      blockType={name}
      importedDocumentId={properties.node.attrs.importedFrom}
      actions={Actions && <Actions {...properties} />}
    />
  );
  // A title of null leaves the header out, while undefined falls back to the display name and then
  // to the node's name. The display name is looked up while the header draws, because it is
  // registered only after the node type has been made.
  const view = { Header: title === null ? undefined : Header, Body, bodyHeight, framed: !isPart };
  // A part belongs to no group, so it fits only where a parent's content names it.
  return Node.create({
    ...basics(name, content, attributes),
    group: isPart ? undefined : 'block',
    addNodeView: () => blockView(view),
  });
}

/**
 * Has neither header nor body of its own, so the line is drawn by the nodes in its content.
 */
export const lineNode = (name: string, content: string): Node =>
  Node.create({
    ...basics(name, content),
    group: 'block',
    addNodeView: () => blockView({ className: 'request-line' }),
  });

export const fieldNode = (name: string, field: LineField): Node =>
  Node.create({
    ...basics(name, 'text*'),
    marks: '',
    // Its block says where it is from; here it would be a line more for each field in the file.
    addAttributes: () => ({}),
    // The framework asks this for each node type in the schema, so the name test keeps the field
    // on this one. Inserting and pasting read it back as type.spec.field to find the method.
    extendNodeSchema: (extension) => (extension.name === name ? { field } : {}),
    addNodeView: () =>
      blockView({
        framed: false,
        className: `line-field line-${field.role}`,
        Body: field.role === 'address' ? RequestRunButton : undefined,
        bodyHeight: 28,
      }),
  });
