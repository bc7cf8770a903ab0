import { productLinks } from '@pelmor/contract';
import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import { fieldOf } from '../fields/fieldCursor';
import { findTableCursor } from '../tables/tableCursor';
import { blockDecorations } from './blockDecorations';
import './placeholder.css';

/** These show also without the cursor. */
const STANDING_HINTS: Record<string, (node: Node) => string> = {
  heading: ({ attrs }) => `Heading ${attrs.level}`,
  method: () => 'GET',
  title: () => 'Untitled',
  url: () => productLinks.echo,
};

const CURSOR_HINTS: Record<string, string> = {
  paragraph: "Write something, or press '/' for commands. Or just paste a curl.",
  create: 'untitled.yml',
};

const hint = (pos: number, text: string, className = 'is-empty'): Decoration =>
  Decoration.node(pos, pos + 2, { class: className, 'data-placeholder': text });

function standingHints(node: Node, pos: number): Decoration[] {
  if (node.isTextblock) {
    const text = node.childCount === 0 && (fieldOf(node)?.hint ?? STANDING_HINTS[node.type.name]?.(node));
    return text ? [hint(pos, text)] : [];
  }
  const hints: Decoration[] = [];
  if (node.type.name !== 'table') {
    node.forEach((child, offset) => {
      hints.push(...standingHints(child, pos + 1 + offset));
    });
  }
  return hints;
}

function cursorHint({ doc, selection: { $anchor } }: EditorState): DecorationSet | null {
  const { parent } = $anchor;
  if (!parent.isTextblock || parent.childCount > 0) return null;
  const cell = findTableCursor($anchor);
  const text = cell ? cell.column >= 2 && 'Description' : CURSOR_HINTS[parent.type.name];
  if (!text) return null;
  const className = doc.content.size === 2 ? 'is-empty is-editor-empty' : undefined;
  return DecorationSet.create(doc, [hint($anchor.before(), text, className)]);
}

/** The grey hints in empty paragraphs, headings and fields of a request. */
export const placeholder = Extension.create({
  name: 'placeholder',
  addProseMirrorPlugins: () => [
    blockDecorations({ key: new PluginKey('standingHints'), decorate: standingHints }),
    new Plugin({ key: new PluginKey('cursorHint'), props: { decorations: cursorHint } }),
  ],
});
