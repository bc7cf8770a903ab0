/*
 * Shows a block whose plugin isn't installed as a card naming the plugin, its version and the
 * block type. All of these are plain attributes of a leaf node, as is the block's raw text, which
 * the card offers unchanged. Nothing is looked up in a registry.
 */
import { Node } from '@tiptap/core';
import type { ReactNode } from 'react';
import { coreAttributes } from '../schema/coreAttributes';
import { type BlockViewProps, blockView } from '../views/blockView';
import { ExtensionsButton, KeptBlockCard } from './KeptBlockCard';

function MissingPluginBlockView({ node }: BlockViewProps): ReactNode {
  const { pluginId, pluginVersion, blockType, rawText } = node.attrs;
  // Version `1.0` gives ` (v1.0 required)`; without a version the title ends at the plugin's id.
  const version = pluginVersion ? ` (v${pluginVersion} required)` : '';
  return (
    <KeptBlockCard title={`Plugin Not Installed: ${pluginId}${version}`} getText={() => rawText}>
      This <span className="font-mono">{blockType}</span> block cannot be displayed because{' '}
      <strong>{pluginId}</strong>
      {pluginVersion && ` v${pluginVersion}`} is not installed.{' '}
      <ExtensionsButton>Install it from Extensions</ExtensionsButton> to view and edit this content.
    </KeptBlockCard>
  );
}

/** Read as it stands: the framework would make a number of the version "1.0". */
const text = (name: string) => ({ parseHTML: (element: HTMLElement) => element.getAttribute(name) });

/** Keeps the text of a block whose plugin isn't installed. */
export const missingPluginBlock = Node.create({
  name: 'missingPluginBlock',
  group: 'block',
  atom: true,
  // The raw text needs the same reader as the version: a block that reads `42` must come back as a
  // string, not as a number.
  addAttributes: () =>
    coreAttributes('missingPluginBlock', { pluginVersion: text('pluginVersion'), rawText: text('rawText') }),
  parseHTML: () => [{ tag: 'div[data-type="missingPluginBlock"]' }],
  // Must match the tag in parseHTML, or the block would be lost when its HTML is read back.
  renderHTML: ({ HTMLAttributes }) => ['div', { ...HTMLAttributes, 'data-type': 'missingPluginBlock' }],
  addNodeView: () => blockView({ Body: MissingPluginBlockView, bodyHeight: 96, framed: false }),
});
