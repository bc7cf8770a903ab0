import { invertedEffects } from '@codemirror/commands';
import { indentUnit } from '@codemirror/language';
import {
  type EditorState,
  type Extension,
  type Range,
  RangeSet,
  RangeSetBuilder,
  RangeValue,
  StateEffect,
  StateField,
} from '@codemirror/state';

const BYTE_ORDER_MARK = '\ufeff';

/** A line break that differs from most others of its file; it lies over the one character that stands for it. */
class OddBreak extends RangeValue {
  override startSide = 1;
  override endSide = -1;
  constructor(readonly text: string) {
    super();
  }
  override eq(other: RangeValue): boolean {
    return other instanceof OddBreak && other.text === this.text;
  }
}

/** How a file is written: what an editor's text doesn't show of it, and how its next lines are indented. */
export interface FileFormat {
  indent: string;
  byteOrderMark: string;
  lineBreak: string;
  oddBreaks: RangeSet<OddBreak>;
}

const PLAIN: FileFormat = { indent: '  ', byteOrderMark: '', lineBreak: '\n', oddBreaks: RangeSet.empty };

const withoutMark = (text: string): string => (text.startsWith(BYTE_ORDER_MARK) ? text.slice(1) : text);

/** A file's text as an editor holds it. */
export const shownText = (text: string): string => withoutMark(text).replace(/\r\n?/g, '\n');

const LOOKED_AT = 20_000;

/** The step by which most lines near the beginning stand further in than the line above. */
function indentOf(text: string): string {
  const counts = new Map<string, number>();
  let above = 0;
  for (const [, space = ''] of text.slice(0, LOOKED_AT).matchAll(/^([ \t]*)[^ \t\r\n]/gm)) {
    const step = space.length - above;
    above = space.length;
    const indent = space.startsWith('\t') ? '\t' : ' '.repeat(Math.max(0, step));
    // A single blank only lines up the stars of a comment.
    if (step > 0 && indent !== ' ' && indent.length <= 8) counts.set(indent, (counts.get(indent) ?? 0) + 1);
  }
  const [[most] = [PLAIN.indent]] = [...counts].toSorted(([, one], [, other]) => other - one);
  return most;
}

export function readFormat(text: string): FileFormat {
  const shown = withoutMark(text);
  const byteOrderMark = text === shown ? '' : BYTE_ORDER_MARK;
  const indent = indentOf(shown);
  if (!shown.includes('\r')) return { ...PLAIN, indent, byteOrderMark };
  const breaks = [...shown.matchAll(/\r\n?|\n/g)];
  const counts = new Map<string, number>();
  for (const [found] of breaks) counts.set(found, (counts.get(found) ?? 0) + 1);
  const [[lineBreak] = ['\n']] = [...counts].toSorted(([, one], [, other]) => other - one);
  const odd = new RangeSetBuilder<OddBreak>();
  let hidden = 0;
  for (const { 0: found, index } of breaks) {
    const from = index - hidden;
    if (found !== lineBreak) odd.add(from, from + 1, new OddBreak(found));
    hidden += found.length - 1;
  }
  return { indent, byteOrderMark, lineBreak, oddBreaks: odd.finish() };
}

export const setFormat = StateEffect.define<FileFormat>();
/** An undone deletion brings back the line breaks as they were. */
const restoreBreaks = StateEffect.define<Range<OddBreak>[]>({
  map: (breaks, changes) =>
    breaks.map(({ from, to, value }) => value.range(changes.mapPos(from, 1), changes.mapPos(to, -1))),
});

const formatField = StateField.define<FileFormat>({
  create: () => PLAIN,
  update(format, { changes, docChanged, effects }) {
    let { oddBreaks } = format;
    if (docChanged && oddBreaks.size > 0) oddBreaks = oddBreaks.map(changes);
    for (const effect of effects) {
      if (effect.is(setFormat)) return effect.value;
      if (effect.is(restoreBreaks)) {
        oddBreaks = oddBreaks.update({ add: effect.value.filter(({ from, to }) => from < to), sort: true });
      }
    }
    return oddBreaks === format.oddBreaks ? format : { ...format, oddBreaks };
  },
});

const restoreWithUndo = invertedEffects.of(({ startState, changes }) => {
  const { oddBreaks } = startState.field(formatField);
  const lost: Range<OddBreak>[] = [];
  if (oddBreaks.size === 0) return [];
  changes.iterChangedRanges((start, end) => {
    oddBreaks.between(start, end, (from, to, value) => {
      if (from >= start && to <= end) lost.push(value.range(from, to));
    });
  });
  return lost.length > 0 ? [restoreBreaks.of(lost)] : [];
});

export const fileFormat = (format: FileFormat): Extension => [
  formatField.init(() => format),
  indentUnit.compute([formatField], (state) => state.field(formatField).indent),
  restoreWithUndo,
];

/** The text as it goes into the file: line ends and byte-order mark as they came. */
export function fileTextOf(state: EditorState): string {
  const { doc } = state;
  const { byteOrderMark, lineBreak, oddBreaks } = state.field(formatField);
  let text = byteOrderMark;
  let from = 0;
  for (const odd = oddBreaks.iter(); odd.value; odd.next()) {
    text += doc.sliceString(from, odd.from, lineBreak) + odd.value.text;
    from = odd.to;
  }
  return text + doc.sliceString(from, doc.length, lineBreak);
}
