import { Extension } from '@tiptap/core';
import { type EditorState, Plugin, PluginKey, TextSelection } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import { completeVariable } from './completeVariable';
import { variableSources } from './variableValues';

const REACH = 80;

function completionAt({ selection: { empty, $from } }: EditorState) {
  const { values } = variableSources.getState();
  const { parent, parentOffset, pos } = $from;
  if (!values || !empty || !parent.isTextblock) return null;
  const text = (from: number, to: number) =>
    parent.textBetween(Math.max(0, from), Math.min(to, parent.content.size), '', '\0');
  const completion = completeVariable(text(parentOffset - REACH, parentOffset), values);
  const after = text(parentOffset, parentOffset + 2);
  // In the middle of a name, nothing is missing.
  if (!completion || /^[\w-]/.test(after)) return null;
  return { ...completion, pos, end: after === '}}' ? '' : '}}' };
}

function ghostElement(text: string): HTMLElement {
  const ghost = document.createElement('span');
  ghost.dataset.inlineGhost = 'true';
  ghost.textContent = text;
  return ghost;
}

function decorations(state: EditorState): DecorationSet | null {
  const completion = completionAt(state);
  if (!completion) return null;
  const { name, typed, end, pos } = completion;
  const text = name.slice(typed.length) + end;
  const ghost = Decoration.widget(pos, () => ghostElement(text), { side: 1, key: `inline-ghost ${text}` });
  return DecorationSet.create(state.doc, [ghost]);
}

/** Shows the rest of a half-typed variable; Tab takes it. */
export const inlineVarSuggestion = Extension.create({
  name: 'inlineVarSuggestion',
  // Before tables and lists, which have their own use for Tab.
  priority: 1100,
  addKeyboardShortcuts: () => ({
    Tab: ({ editor: { state, view } }) => {
      const completion = completionAt(state);
      if (!completion) return false;
      const { name, typed, end, pos } = completion;
      // What was typed may differ from the name in its capitals.
      const tr = state.tr.insertText(name + end, pos - typed.length, pos);
      const behindBraces = pos - typed.length + name.length + 2;
      view.dispatch(tr.setSelection(TextSelection.create(tr.doc, behindBraces)).scrollIntoView());
      return true;
    },
  }),
  addProseMirrorPlugins: () => [
    new Plugin({ key: new PluginKey('inlineVarSuggestion'), props: { decorations } }),
  ],
});
