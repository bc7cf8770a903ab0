import { StateEffect } from '@codemirror/state';
import { Decoration, type DecorationSet, EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view';
import { variableMarks } from './variableMarks';
import { installVariablePointer } from './variablePointer';
import { variableSources } from './variableValues';

const sourcesChanged = StateEffect.define();

function decorate({ state, viewport: { from, to } }: EditorView): DecorationSet {
  const marks = variableMarks(state.sliceDoc(from, to), variableSources.getState());
  return Decoration.set(
    marks.map((mark) =>
      Decoration.mark({ attributes: mark.attributes }).range(from + mark.from, from + mark.to),
    ),
  );
}

/** Shows the variables of a code editor as those of the text around it. */
export const codeEditorVariableHighlighter = ViewPlugin.define(
  (view) => {
    installVariablePointer();
    return {
      marks: decorate(view),
      update({ docChanged, viewportChanged, transactions }: ViewUpdate) {
        const isStale = transactions.some(({ effects }) => effects.some((one) => one.is(sourcesChanged)));
        if (docChanged || viewportChanged || isStale) this.marks = decorate(view);
      },
      destroy: variableSources.subscribe(() => view.dispatch({ effects: sourcesChanged.of(null) })),
    };
  },
  // Around the tokens of the language, which would cut a variable into pieces.
  {
    provide: (plugin) =>
      EditorView.outerDecorations.of((view) => view.plugin(plugin)?.marks ?? Decoration.none),
  },
);
