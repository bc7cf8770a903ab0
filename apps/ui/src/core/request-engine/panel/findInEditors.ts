import { StateEffect, type Text } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { codeFindHighlightField, setCodeFindHighlights } from '../../editors/pelmor/code/codeFindHighlights';
import { escapeRegExp } from '../../editors/pelmor/find/findInText';
import { nextTask } from '../../helpers/nextTask';

export interface ResponseQuery {
  term: string;
  matchCase: boolean;
  matchWholeWord: boolean;
  useRegex: boolean;
  multiline: boolean;
}

/** The matches in one text, as offsets: a large body has millions. */
export interface Matches {
  doc: Text;
  starts: number[];
  ends: number[];
}

const SLICE_LENGTH = 256 * 1024;
const TURN_MS = 10;

/** Null for an empty term, and for a pattern that doesn't compile. */
export function patternOf({
  term,
  matchCase,
  matchWholeWord,
  useRegex,
  multiline,
}: ResponseQuery): RegExp | null {
  const source = useRegex ? term : escapeRegExp(term);
  try {
    const flags = `g${matchCase ? '' : 'i'}${multiline ? 'm' : ''}`;
    return term ? new RegExp(matchWholeWord ? `\\b${source}\\b` : source, flags) : null;
  } catch {
    return null;
  }
}

/** Searches slice by slice, and lets the page draw in between. Slices end with a line, and no match spans two. */
export async function findMatches(doc: Text, given: RegExp, signal: AbortSignal): Promise<Matches> {
  const pattern = new RegExp(given);
  const found: Matches = { doc, starts: [], ends: [] };
  let turnStart = performance.now();
  for (let from = 0; from < doc.length && !signal.aborted; ) {
    const to = Math.min(doc.length, doc.lineAt(Math.min(doc.length, from + SLICE_LENGTH)).to + 1);
    // With the line break before it, so that `^` doesn't take the slice's start for the text's.
    const offset = Math.max(0, from - 1);
    const text = doc.sliceString(offset, to);
    pattern.lastIndex = from - offset;
    for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
      if (match[0] === '') pattern.lastIndex += 1;
      else {
        found.starts.push(offset + match.index);
        found.ends.push(offset + pattern.lastIndex);
      }
    }
    from = to;
    if (performance.now() - turnStart < TURN_MS) continue;
    await nextTask();
    turnStart = performance.now();
  }
  return found;
}

const shown = new WeakMap<EditorView, { matches: Matches; current: number } | null>();

/** Marks the matches in an editor's viewport, again whenever that moves. Null clears them. */
export function showMatches(view: EditorView, matches: Matches | null, current = -1): void {
  if (!shown.has(view)) {
    const following = EditorView.updateListener.of((update) => {
      if (update.viewportChanged && shown.get(view)) markViewport(view);
    });
    view.dispatch({ effects: StateEffect.appendConfig.of([codeFindHighlightField, following]) });
  }
  shown.set(view, matches && { matches, current });
  markViewport(view);
}

function markViewport(view: EditorView): void {
  const { matches, current } = shown.get(view) ?? {};
  const ranges: { from: number; to: number }[] = [];
  let currentIndex = -1;
  if (matches?.doc === view.state.doc) {
    const { starts, ends } = matches;
    for (const { from, to } of view.visibleRanges) {
      for (let index = firstAfter(ends, from); (starts[index] ?? to) < to; index++) {
        if (index === current) currentIndex = ranges.length;
        ranges.push({ from: starts[index] ?? 0, to: ends[index] ?? 0 });
      }
    }
  }
  view.dispatch({ effects: setCodeFindHighlights.of({ ranges, currentIndex }) });
}

function firstAfter(sorted: number[], offset: number): number {
  let [low, high] = [0, sorted.length];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if ((sorted[middle] ?? 0) > offset) high = middle;
    else low = middle + 1;
  }
  return low;
}
