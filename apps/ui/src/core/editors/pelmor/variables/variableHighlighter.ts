import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin, PluginKey } from '@tiptap/pm/state';
import { Decoration, type DecorationSet } from '@tiptap/pm/view';
import { blockDecorations } from '../views/blockDecorations';
import { variableMarks } from './variableMarks';
import { installVariablePointer } from './variablePointer';
import { variableSources } from './variableValues';

const key = new PluginKey<DecorationSet>('variableHighlighter');
/** At each mark the editor copies the rest of its text. 200 KB of variables would freeze the window for a minute. */
const MOST_LETTERS_COPIED = 20_000_000;

function decorate(block: Node, pos: number): Decoration[] {
  const sources = variableSources.getState();
  const decorations: Decoration[] = [];
  block.descendants(({ text = '' }, offset) => {
    const start = pos + 1 + offset;
    const marks = variableMarks(text, sources).slice(0, MOST_LETTERS_COPIED / text.length);
    for (const { from, to, attributes } of marks) {
      decorations.push(Decoration.inline(start + from, start + to, attributes));
    }
  });
  return decorations;
}

/** Shows every `{{name}}` of a document's text in the colour of its state. */
export const variableHighlighter = Extension.create({
  name: 'variableHighlighter',
  addProseMirrorPlugins: () => [
    blockDecorations({ key, decorate, redrawsAll: (transaction) => transaction.getMeta(key) === true }),
    new Plugin({
      view(view) {
        installVariablePointer();
        return { destroy: variableSources.subscribe(() => view.dispatch(view.state.tr.setMeta(key, true))) };
      },
    }),
  ],
});
