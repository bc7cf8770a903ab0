/*
 * Defines the editor nodes that stand for files and blocks elsewhere, and exports them with the
 * sync indicator as one list. All three nodes are atoms: what they point at is in their
 * attributes, and a view draws them. A file link survives HTML as two data attributes plus its
 * visible text, and it brings the "@" picker along as a plugin.
 */
import { mergeAttributes, Node } from '@tiptap/core';
import { NodeSelection } from '@tiptap/pm/state';
import { ReactNodeViewRenderer } from '@tiptap/react';
import { fileName } from '../../../helpers/paths';
import { coreAttributes } from '../schema/coreAttributes';
import { blockView } from '../views/blockView';
import { FileLinkView } from './FileLinkView';
import { LinkedBlockView, LinkedFileView } from './LinkedCards';
import { linkPicker } from './linkPicker';
import { type FileLinkAttrs, fileLinkName, openFileLink } from './openFileLink';
import { sourceSyncIndicator } from './sourceSyncIndicator';

const fileLink = Node.create({
  name: 'fileLink',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () =>
    coreAttributes('fileLink', {
      filePath: {
        // A null path is written as an empty attribute, and this turns it back into null.
        parseHTML: ({ dataset }) => dataset.filePath || null,
        renderHTML: ({ filePath }) => ({ 'data-file-path': filePath ?? '' }),
      },
      filename: {
        parseHTML: ({ textContent }) => textContent?.replace(/^@/, '') || null,
        renderHTML: () => null,
      },
      isExternal: {
        parseHTML: ({ dataset }) => dataset.isExternal === 'true',
        renderHTML: ({ isExternal }) => (isExternal ? { 'data-is-external': 'true' } : null),
      },
    }),
  parseHTML: () => [{ tag: 'span[data-type="fileLink"]' }],
  renderHTML: ({ node, HTMLAttributes }) => [
    'span',
    mergeAttributes({ 'data-type': 'fileLink' }, HTMLAttributes),
    `@${fileLinkName(node.attrs as FileLinkAttrs)}`,
  ],
  renderText: ({ node }) => `@${fileLinkName(node.attrs as FileLinkAttrs)}`,
  addNodeView: () => ReactNodeViewRenderer(FileLinkView, { as: 'span' }),
  addKeyboardShortcuts: () => ({
    Enter: ({ editor: { state } }) => {
      const { selection } = state;
      // Returning false leaves Enter to other handlers unless a file link itself is selected.
      if (!(selection instanceof NodeSelection) || selection.node.type.name !== 'fileLink') return false;
      const { filePath, isExternal } = selection.node.attrs;
      // Not awaited, since the shortcut has to answer at once whether it handled the key.
      void openFileLink({ filePath, isExternal }, fileName(String(filePath)));
      return true;
    },
  }),
  addProseMirrorPlugins() {
    return [linkPicker(this.editor)];
  },
});

/**
 * The name doubles as the data-type, so what renderHTML writes is what parseHTML matches. Just the
 * import can be dragged.
 */
const linkedNode = (name: 'linkedBlock' | 'linkedFile', Body: typeof LinkedBlockView) =>
  Node.create({
    name,
    group: 'block',
    atom: true,
    selectable: true,
    draggable: name === 'linkedFile',
    addAttributes: () => coreAttributes(name),
    parseHTML: () => [{ tag: `div[data-type="${name}"]` }],
    renderHTML: ({ HTMLAttributes }) => ['div', mergeAttributes({ 'data-type': name }, HTMLAttributes)],
    addNodeView: () => blockView({ Body, bodyHeight: 32 }),
  });

export const linkNodes = [
  fileLink,
  linkedNode('linkedBlock', LinkedBlockView),
  linkedNode('linkedFile', LinkedFileView),
  sourceSyncIndicator,
];
