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

const PAGE_SIZE = 16_384;

/** The matches in one text, in order. A large body has millions: one list of them would stall the page as it grows. */
export class Matches {
  count = 0;
  private readonly pages: Uint32Array[] = [];

  constructor(readonly doc: Text) {}

  add(from: number, to: number): void {
    const place = this.count++ % PAGE_SIZE;
    if (place === 0) this.pages.push(new Uint32Array(2 * PAGE_SIZE));
    const page = this.pages[this.pages.length - 1] as Uint32Array;
    page[2 * place] = from;
    page[2 * place + 1] = to;
  }

  at(index: number): { from: number; to: number } | undefined {
    const page = index < this.count ? this.pages[Math.floor(index / PAGE_SIZE)] : undefined;
    const place = 2 * (index % PAGE_SIZE);
    return page && { from: page[place] as number, to: page[place + 1] as number };
  }

  /** The index of the first match that ends after an offset. */
  firstAfter(offset: number): number {
    let [low, high] = [0, this.count];
    while (low < high) {
      const middle = (low + high) >>> 1;
      if ((this.at(middle)?.to ?? 0) > offset) high = middle;
      else low = middle + 1;
    }
    return low;
  }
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
  const found = new Matches(doc);
  let turnStart = performance.now();
  for (let from = 0; from < doc.length && !signal.aborted; ) {
    const to = Math.min(doc.length, doc.lineAt(Math.min(doc.length, from + SLICE_LENGTH)).to + 1);
    // With the line break before it, so that `^` doesn't take the slice's start for the text's.
    const offset = Math.max(0, from - 1);
    const text = doc.sliceString(offset, to);
    pattern.lastIndex = from - offset;
    for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
      if (match[0] === '') pattern.lastIndex += 1;
      else found.add(offset + match.index, offset + pattern.lastIndex);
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
    for (const { from, to } of view.visibleRanges) {
      for (let index = matches.firstAfter(from); ; index++) {
        const range = matches.at(index);
        if (!range || range.from >= to) break;
        if (index === current) currentIndex = ranges.length;
        ranges.push(range);
      }
    }
  }
  view.dispatch({ effects: setCodeFindHighlights.of({ ranges, currentIndex }) });
}
