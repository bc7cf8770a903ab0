import { getSearchQuery, type SearchQuery } from '@codemirror/search';
import { type EditorState, Prec, type Range, type Text } from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view';
import { isValidRegex } from '../../find-bar/regexTokens';
import { useFindReplaceStore } from '../../find-bar/useFindReplaceStore';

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

interface Found {
  query: SearchQuery;
  starts: number[];
  ends: number[];
}

const counted = new WeakMap<Text, Found>();

/** All matches, if they have been looked for. */
function knownMatches(state: EditorState): Found | undefined {
  const found = counted.get(state.doc);
  return found?.query.eq(getSearchQuery(state)) ? found : undefined;
}

const PIECE_LENGTH = 64 * 1024;
/** What may match a line break, and then a text of any length. */
const SPANS_LINES = /\\[sWDnr]|\n|\r|\[\^/;

/** Looks for all matches, and gives those found so far after each piece of the text. */
export function* findAll(state: EditorState): Generator<Found> {
  const { doc } = state;
  const query = getSearchQuery(state);
  const { search, regexp } = query;
  const found: Found = { query, starts: [], ends: [] };
  for (let from = 0, end = -1; end < doc.length; ) {
    end = Math.min(doc.length, from + PIECE_LENGTH);
    if (regexp) end = SPANS_LINES.test(search) ? doc.length : doc.lineAt(end).to;
    // A match may begin in one piece and end in the next, and be longer than what was typed.
    const reach = regexp ? end : Math.min(doc.length, end + 4 * search.length);
    let next = regexp ? end + 1 : end;
    for (const match of matchesOf(state, from, reach)) {
      if (match.from >= next && end < doc.length) break;
      found.starts.push(match.from);
      found.ends.push(match.to);
      next = Math.max(next, match.to);
      if (found.starts.length % 1000 === 0) yield found;
    }
    from = next;
    yield found;
  }
  counted.set(doc, found);
}

/** Texts longer than this are looked through in turns, between which keys are heard. */
const LONG_TEXT = 512 * 1024;
export const isLong = ({ doc }: EditorState): boolean => doc.length > LONG_TEXT;

function matchesAtOnce(state: EditorState): Found | undefined {
  const known = knownMatches(state);
  if (known || isLong(state)) return known;
  for (const _ of findAll(state));
  return knownMatches(state);
}

const INVALID = 'Invalid regex';

/** "2 of 7" with the cursor on a match, else "7 results"; null while a long text is looked through. */
export function countMatches(state: EditorState): string | null {
  const { term, useRegex } = useFindReplaceStore.getState();
  if (useRegex && term && !isValidRegex(term)) return INVALID;
  if (!getSearchQuery(state).search) return '';
  try {
    const found = matchesAtOnce(state);
    if (!found) return null;
    const { starts, ends } = found;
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
