/*
 * Builds a node for a block type whose plugin is disabled and shows a card in place of the
 * plugin's own view. The attributes named by placeholderNodeType travel through HTML as JSON in
 * data attributes, while the preserved block stays in the document's state alone. The card takes
 * its title from the registered owner and its preview text from that preserved block.
 */
import { blockOwnership, blockToMarkdownPreview, placeholderNodeType } from '@pelmor/document';
import { type Attribute, Node } from '@tiptap/core';
import type { ReactNode } from 'react';
import { type BlockViewProps, blockView } from '../views/blockView';
import { ExtensionsButton, KeptBlockCard } from './KeptBlockCard';

function DisabledPluginBlockView({ node }: BlockViewProps): ReactNode {
  const owner = blockOwnership.get(node.type.name);
  // A node read from HTML has null here, so its own JSON serves for the preview instead.
  const block = node.attrs.__preserved ?? node.toJSON();
  const version = owner?.pluginVersion ? ` (v${owner.pluginVersion})` : '';
  return (
    <KeptBlockCard
      title={`Plugin Required: ${owner?.pluginName ?? 'Unknown Plugin'}${version}`}
      getText={() => blockToMarkdownPreview(block)}
    >
      This <span className="font-mono">{node.type.name}</span> block cannot be displayed because{' '}
      {owner ? (
        <>
          <strong>{owner.pluginName}</strong> v{owner.pluginVersion} is disabled.{' '}
          <ExtensionsButton>Enable it in Extensions</ExtensionsButton> to view and edit this content.
        </>
      ) : (
        'the required plugin is disabled.'
      )}
      {block.content?.length > 0 && <div>This block contains nested content that will be preserved.</div>}
    </KeptBlockCard>
  );
}

function dataAttribute(name: string): Attribute {
  if (name === '__preserved')
    return { default: null, rendered: false, keepOnSplit: false, parseHTML: () => null };
  return {
    default: null,
    // Null writes no attribute. JSON keeps types apart: the number 5 is written as `5`, the string
    // as `"5"` with its quotes.
    renderHTML: (attrs) => (attrs[name] === null ? {} : { [`data-${name}`]: JSON.stringify(attrs[name]) }),
    parseHTML(element) {
      const text = element.getAttribute(`data-${name}`);
      try {
        // A missing attribute is parsed as `null`, which is the default again.
        return JSON.parse(text ?? 'null');
      } catch {
        // Text that isn't JSON, such as `abc`, is kept as a string.
        return text;
      }
    },
  };
}

/**
 * Stands for a block type of a disabled plugin; `__preserved` holds the whole block. It is a leaf: Backspace would
 * join the next paragraph into a block that takes content, and a save writes only what is preserved.
 */
export const createPlaceholderBlock = (name: string): Node =>
  Node.create({
    name,
    group: placeholderNodeType.group,
    atom: true,
    addAttributes: () =>
      Object.fromEntries(
        Object.keys(placeholderNodeType.attrs).flatMap((key) =>
          key === 'uid' ? [] : [[key, dataAttribute(key)]],
        ),
      ),
    parseHTML: () => [{ tag: `div[data-type="${name}"]` }],
    // The type follows the spread, so no attribute can replace what parseHTML looks for.
    renderHTML: ({ HTMLAttributes }) => ['div', { ...HTMLAttributes, 'data-type': name }],
    addNodeView: () => blockView({ Body: DisabledPluginBlockView, bodyHeight: 96, framed: false }),
  });
