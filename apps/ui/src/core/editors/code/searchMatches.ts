import { getSearchQuery, type SearchQuery } from '@codemirror/search';
import { type EditorState, Prec, type Range, type Text } from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view';
import { isValidRegex } from '../../search/regexTokens';
import { useFindReplaceStore } from '../../search/useFindReplaceStore';

interface Match {
  from: number;
  to: number;
}

/** The matches of the editor's query, in turn; none while there is nothing to look for. */
export function* matchesOf(state: EditorState, from = 0, to = state.doc.length): Generator<Match> {
  const query = getSearchQuery(state);
  if (!query.valid) return;
  const cursor = query.getCursor(state, from, to);
  for (let found = cursor.next(); !found.done; found = cursor.next()) yield found.value;
}

const counted = new WeakMap<Text, { query: SearchQuery; starts: number[]; ends: number[] }>();

function countAll(state: EditorState) {
  const query = getSearchQuery(state);
  const known = counted.get(state.doc);
  if (known?.query.eq(query)) return known;
  const found = { query, starts: [] as number[], ends: [] as number[] };
  for (const { from, to } of matchesOf(state)) {
    found.starts.push(from);
    found.ends.push(to);
  }
  counted.set(state.doc, found);
  return found;
}

const INVALID = 'Invalid regex';

/** "2 of 7" with the cursor on a match, else "7 results". */
export function countMatches(state: EditorState): string {
  const { term, useRegex } = useFindReplaceStore.getState();
  if (useRegex && term && !isValidRegex(term)) return INVALID;
  if (!getSearchQuery(state).search) return '';
  try {
    const { starts, ends } = countAll(state);
    if (starts.length === 0) return 'No results';
    const { from, to } = state.selection.main;
    const next = starts.findIndex((start) => start > from);
    const current = next < 0 ? starts.length - 1 : next - 1;
    if (current >= 0 && to <= (ends[current] ?? -1)) return `${current + 1} of ${starts.length}`;
    return starts.length === 1 ? '1 result' : `${starts.length} results`;
  } catch {
    return INVALID;
  }
}

/** Marks what a function finds, again whenever text, query, selection or view change. */
const marking = (find: (view: EditorView) => Range<Decoration>[]) =>
  ViewPlugin.fromClass(
    class {
      decorations: DecorationSet;
      constructor(view: EditorView) {
        this.decorations = Decoration.set(find(view));
      }
      update(update: ViewUpdate): void {
        const hasNewQuery = !getSearchQuery(update.startState).eq(getSearchQuery(update.state));
        if (hasNewQuery || update.docChanged || update.selectionSet || update.viewportChanged) {
          this.decorations = Decoration.set(find(update.view));
        }
      }
    },
    { decorations: (plugin) => plugin.decorations },
  );

const emptyMatch = Decoration.mark({ class: 'cm-searchMatch' });
const activeMatch = Decoration.mark({ class: 'cm-active-match' });

/** An expression may match between two characters; the next one shows it. */
export const searchMatchMarkers = marking(({ state, visibleRanges }) => {
  if (!getSearchQuery(state).regexp || !useFindReplaceStore.getState().isOpen) return [];
  return visibleRanges.flatMap(({ from, to }) =>
    [...matchesOf(state, from, to)]
      .filter((match) => match.from === match.to && match.to < state.doc.length)
      .map((match) => emptyMatch.range(match.from, match.to + 1)),
  );
});

/** How far around the cursor the match that holds it is looked for. */
const REACH = 1000;

export const activeSearchMatchHighlight = Prec.high(
  marking(({ state }) => {
    if (!useFindReplaceStore.getState().isOpen) return [];
    const { from, to } = state.selection.main;
    const end = Math.min(state.doc.length, to + REACH);
    for (const match of matchesOf(state, Math.max(0, from - REACH), end)) {
      if (match.from > from) return [];
      if (to > match.to) continue;
      if (match.from < match.to) return [activeMatch.range(match.from, match.to)];
      if (match.to < state.doc.length) return [activeMatch.range(match.from, match.to + 1)];
    }
    return [];
  }),
);
