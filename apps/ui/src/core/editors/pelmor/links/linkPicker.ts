import { flip, offset, shift, size } from '@floating-ui/dom';
import type { BlockNode } from '@pelmor/contract';
import type { Editor, Range } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, type Plugin, PluginKey } from '@tiptap/pm/state';
import { createElement } from 'react';
import { sectionAt } from '../sections/sections';
import { type Suggestion, suggestionPlugin } from '../suggestions/suggestionPlugin';
import { FileLinkPopupContent } from './FileLinkPopupContent';

const key = new PluginKey<Suggestion | null>('fileLink');
const WITHOUT_LINKS = new Set(['blockquote', 'bulletList', 'orderedList', 'codeBlock']);

function allow({ doc, schema }: EditorState, { from }: Range): boolean {
  const $from = doc.resolve(from);
  for (let depth = $from.depth; depth > 0; depth--)
    if (WITHOUT_LINKS.has($from.node(depth).type.name)) return false;
  const isPlain = !$from.nodeAfter?.marks.some(({ type }) => type.name === 'link' || type.name === 'source');
  const { fileLink } = schema.nodes;
  return isPlain && fileLink !== undefined && Boolean($from.parent.type.contentMatch.matchType(fileLink));
}

/** A section goes behind the cursor's, whose request would lose its body to one inside it. */
function placeOf([first]: BlockNode[], { from, to }: Range, doc: Node): number {
  const $from = doc.resolve(from);
  const end = sectionAt(doc, from).to;
  const isLastLine = $from.parent.content.size === to - from && $from.after() === end;
  return first?.type === 'request-separator' && !isLastLine ? end - (to - from) : from;
}

/** Puts nodes in the place of "@" and what has been typed behind it by now. */
function insert(editor: Editor, nodes: BlockNode[]): void {
  const range = editor.isDestroyed ? undefined : key.getState(editor.state)?.range;
  if (!range) return;
  const place = placeOf(nodes, range, editor.state.doc);
  editor.chain().focus().deleteRange(range).insertContentAt(place, nodes).run();
}

/** The list that "@" opens, to link files of the project and their blocks. */
export const linkPicker = (editor: Editor): Plugin =>
  suggestionPlugin({
    editor,
    key,
    // Not inside a word: an address is typed with one too.
    trigger: /(?<!\S)@([^\s@\uFFFC]*)$/,
    allow,
    List: (properties) =>
      createElement(FileLinkPopupContent, { ...properties, insert: (nodes) => insert(editor, nodes) }),
    middleware: [
      offset(4),
      flip({ padding: 8 }),
      shift({ padding: 8 }),
      size({
        padding: 8,
        apply: ({ availableHeight, elements }) =>
          elements.floating.style.setProperty('--popup-max-height', `${Math.max(availableHeight, 160)}px`),
      }),
    ],
  });
