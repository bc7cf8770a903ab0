import type { Extension, Range } from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view';
import { hasMoreWork, isSlowToDraw } from '@pelmor/engine';
import './breakSlowLines.css';

/** Whole characters, so that none is torn. */
const PARTS = /.{1,250}/gsu;
/** Many lines show at once. In this one, each alphabet has so few letters in a row that its parts look like the whole. */
const isMixed = (line: string): boolean => line.length > 250 && hasMoreWork(line, line.length / 5);
const part = Decoration.mark({ class: 'part-of-slow-line' });

function partsIn({ state, visibleRanges }: EditorView): DecorationSet {
  const parts: Range<Decoration>[] = [];
  for (const { from, to } of visibleRanges) {
    for (let line = state.doc.lineAt(from); ; line = state.doc.line(line.number + 1)) {
      if (isMixed(line.text) || isSlowToDraw(line.text))
        for (const { index, 0: text } of line.text.matchAll(PARTS)) {
          const start = Math.max(from, line.from + index);
          const end = Math.min(to, line.from + index + text.length);
          if (start < end) parts.push(part.range(start, end));
        }
      if (line.to >= to) break;
    }
  }
  return Decoration.set(parts);
}

/**
 * Of a long line, the editor draws 2,000 letters, and up to 40,000 where lines wrap. The browser lays out each part of a
 * slow one by itself.
 */
export const breakSlowLines: Extension = ViewPlugin.define(
  (view) => ({
    parts: partsIn(view),
    update({ docChanged, viewportChanged, geometryChanged, view }: ViewUpdate) {
      if (docChanged || viewportChanged || geometryChanged) this.parts = partsIn(view);
    },
  }),
  { decorations: ({ parts }) => parts },
);
