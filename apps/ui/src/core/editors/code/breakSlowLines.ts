import type { Extension, Range } from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  ViewPlugin,
  type ViewUpdate,
  WidgetType,
} from '@codemirror/view';
import { isSlowToDraw } from '@pelmor/engine';

/** Whole characters, so that none is torn. */
const PARTS = /.{250}/gsu;

class Break extends WidgetType {
  toDOM(): HTMLElement {
    return document.createElement('div');
  }
}
const lineBreak = Decoration.widget({ widget: new Break(), side: 1 });

function breaksIn({ state, visibleRanges, lineWrapping }: EditorView): DecorationSet {
  const breaks: Range<Decoration>[] = [];
  for (const { from, to } of lineWrapping ? visibleRanges : []) {
    for (let line = state.doc.lineAt(from); ; line = state.doc.line(line.number + 1)) {
      if (isSlowToDraw(line.text))
        for (const { index, 0: part } of line.text.matchAll(PARTS)) {
          const end = line.from + index + part.length;
          if (end > from && end < to) breaks.push(lineBreak.range(end));
        }
      if (line.to >= to) break;
    }
  }
  return Decoration.set(breaks);
}

/**
 * Where lines wrap, the editor draws up to 40,000 letters of a long one. Of a slow one, the browser lays out each part by
 * itself. The text has no breaks there.
 */
export const breakSlowLines: Extension = ViewPlugin.define(
  (view) => ({
    breaks: breaksIn(view),
    update({ docChanged, viewportChanged, geometryChanged, view }: ViewUpdate) {
      if (docChanged || viewportChanged || geometryChanged) this.breaks = breaksIn(view);
    },
  }),
  { decorations: ({ breaks }) => breaks },
);
