/*
 * Lets indented JSON and XML be folded by comparing the indents of lines. The gutter and the keys
 * both lead to one toggle, which unfolds a fold that starts at the line's end or else searches for
 * the end of a new one. That search runs in slices, so the text may be replaced meanwhile.
 */
import { codeFolding, foldEffect, foldedRanges, unfoldEffect } from '@codemirror/language';
import type { EditorState, Extension, Line } from '@codemirror/state';
import { type EditorView, GutterMarker, gutter, keymap } from '@codemirror/view';
import { DEEPEST_INDENT } from './Indenter';
import { runInSlices } from './runInSlices';

const LINES_A_STEP = 5000;

class FoldMarker extends GutterMarker {
  constructor(private readonly isFolded: boolean) {
    super();
  }

  override toDOM(): HTMLElement {
    const title = this.isFolded ? 'Unfold' : 'Fold';
    return Object.assign(document.createElement('span'), {
      title,
      className: this.isFolded ? 'cm-folded' : '',
    });
  }
}
/**
 * Shared by all lines, so that the editor sees an unchanged marker as the same one.
 */
const [OPEN, FOLDED] = [new FoldMarker(false), new FoldMarker(true)];

/**
 * A line of nothing but spaces gives its length, never -1.
 */
const indentOf = (text: string) => text.search(/[^ ]|$/);

/**
 * The search also reports folds that merely cover or touch this place, so the start is compared
 * too.
 */
function foldAfter(state: EditorState, line: Line): { from: number; to: number } | undefined {
  let found: { from: number; to: number } | undefined;
  foldedRanges(state).between(line.to, line.to, (from, to) => {
    if (from === line.to) found = { from, to };
  });
  return found;
}

/** Folds what follows a line, up to the next line that isn't indented further. That may be millions of lines away. */
async function fold(view: EditorView, line: Line): Promise<void> {
  const { doc } = view.state;
  if (line.number === doc.lines) return;
  const indent = indentOf(line.text);
  const lines = doc.iterLines(line.number + 1);
  let start = line.to + 1;
  let to = doc.length;
  await runInSlices(() => {
    for (let count = 0; count < LINES_A_STEP; count++) {
      const { value, done } = lines.next();
      if (done) return false;
      const own = indentOf(value);
      // The lines of a text in XML have any indent.
      if (own <= indent && /[\]}<]/.test(value.charAt(own))) {
        // A closing line at the same indent stays visible behind the fold. For the lines `[`, `
        // 1` and `]`, `start` goes from 2 to 6, and the fold from 1 to 6 leaves the two brackets
        // on one line. Before any other line, the fold ends with the line above.
        to = own === indent && /^(\]|\}|<\/)/.test(value.slice(own)) ? start + own : start - 1;
        return false;
      }
      start += value.length + 1;
    }
    return view.state.doc === doc;
  });
  // The places hold for the old document only. Where nothing deeper follows, `to` equals `line.to`
  // and there is nothing to fold.
  if (view.state.doc === doc && to > line.to)
    view.dispatch({ effects: foldEffect.of({ from: line.to, to }) });
}

/** Folding for a text that we have indented, by its lines and without a parser. */
export function foldLines(language: 'json' | 'xml'): Extension {
  // In XML, the line must be a single opening tag: `<a>1</a>` has a second `<` and doesn't count.
  // Lines at the deepest indent can't fold, as their children are indented no further.
  const opening = language === 'json' ? /[[{]$/ : /^ *<[^/!?][^<]*(?<!\/)>$/;
  const canFold = ({ text }: Line) =>
    indentOf(text) < 2 * DEEPEST_INDENT && opening.test(language === 'json' ? text.slice(-1) : text);
  const toggle = (view: EditorView, pos: number) => {
    const line = view.state.doc.lineAt(pos);
    const folded = foldAfter(view.state, line);
    if (folded) view.dispatch({ effects: unfoldEffect.of(folded) });
    else if (canFold(line)) void fold(view, line);
    return true;
  };
  const toggleAtCursor = (view: EditorView) => toggle(view, view.state.selection.main.head);
  return [
    codeFolding(),
    gutter({
      class: 'cm-foldGutter',
      lineMarker({ state }, { from }) {
        const line = state.doc.lineAt(from);
        return canFold(line) ? (foldAfter(state, line) ? FOLDED : OPEN) : null;
      },
      lineMarkerChange: ({ startState, state }) => foldedRanges(startState) !== foldedRanges(state),
      domEventHandlers: { click: (view, { from }) => toggle(view, from) },
    }),
    keymap.of([
      { key: 'Ctrl-Shift-[', mac: 'Cmd-Alt-[', run: toggleAtCursor },
      { key: 'Ctrl-Shift-]', mac: 'Cmd-Alt-]', run: toggleAtCursor },
    ]),
  ];
}
