import { Extension } from '@tiptap/core';
import { Plugin, PluginKey, TextSelection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { isInSourceParagraph } from '../nodes/sourceText';

function typeBrace(view: EditorView, from: number, to: number, brace: string): boolean {
  if (brace !== '{' && brace !== '}') return false;
  const { doc, tr } = view.state;
  const [$from, $to] = [doc.resolve(from), doc.resolve(to)];
  if (!$from.parent.isTextblock || !$from.sameParent($to) || isInSourceParagraph($from)) return false;
  const before = doc.textBetween($from.start(), from, undefined, '\uFFFC');
  const isClosed = $to.nodeAfter?.text?.startsWith('}');
  if (brace === '{' && before.endsWith('{')) tr.insertText(isClosed ? '{}' : '{}}', from, to);
  // Also in cells and addresses: whoever types "{{name}}" there would get four closing braces.
  else if (brace === '{' || from !== to || !isClosed || !/\{\{[^{}]*\}?$/.test(before)) return false;
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, from + 1)));
  return true;
}

/** "{{" brings its closing braces, and typing them steps over those. */
export const autoCloseBrackets = Extension.create({
  name: 'autoCloseBrackets',
  priority: 10001,
  addProseMirrorPlugins: () => [
    new Plugin({ key: new PluginKey('autoCloseBracketsTypeOver'), props: { handleTextInput: typeBrace } }),
  ],
});
