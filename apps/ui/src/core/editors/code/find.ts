/*
 * Ties the workbench's find bar to CodeMirror's search. The bar's fields live in a store;
 * `connectFindBar` follows it, puts them into the editor as a `SearchQuery`, and registers the
 * callbacks by which the bar steps, replaces and reads its status. In the other direction,
 * `updateFindBar` takes an editor's updates and raises a tick when the status may differ. Long
 * texts are searched in short turns, with at most one pending timer for each view in `turns`.
 */
import {
  closeSearchPanel,
  findNext,
  findPrevious,
  getSearchQuery,
  openSearchPanel,
  replaceAll,
  replaceNext,
  SearchQuery,
  search,
  setSearchQuery,
} from '@codemirror/search';
import { EditorSelection, type Extension, Prec } from '@codemirror/state';
import { type Command, EditorView, keymap, type Panel, type ViewUpdate } from '@codemirror/view';
import { keymapName } from '../../commands/keyboardShortcuts';
import { isValidRegex } from '../../find-bar/regexTokens';
import { useFindReplaceStore } from '../../find-bar/useFindReplaceStore';
import {
  activeSearchMatchHighlight,
  countMatches,
  findAll,
  isLong,
  matchesOf,
  searchMatchMarkers,
} from './searchMatches';

const find = useFindReplaceStore;

/**
 * The library wants a panel to open and close; the bar is what the user sees.
 */
const hiddenSearchPanel = (): Panel => {
  const dom = document.createElement('div');
  dom.hidden = true;
  return { dom, top: true };
};

/**
 * An expression that `isValidRegex` refuses, perhaps because it is half typed, is looked for as
 * plain text.
 */
export function queryOfBar(): SearchQuery {
  const { term, replaceTerm, matchCase, matchWholeWord, useRegex } = find.getState();
  return new SearchQuery({
    search: term,
    replace: replaceTerm,
    caseSensitive: matchCase,
    wholeWord: matchWholeWord,
    regexp: useRegex && isValidRegex(term),
    // Only in an expression does "\n" stand for a line break.
    literal: !useRegex,
  });
}

function openBar(view: EditorView, withReplace: boolean): boolean {
  const { setShowReplace, setTerm, requestOpenSearchPanel, setUnifiedSearchActive } = find.getState();
  const { from, to } = view.state.selection.main;
  // A selection becomes the term only within one line and up to 200 characters; otherwise the last
  // term stays.
  const selected = to - from <= 200 ? view.state.sliceDoc(from, to) : '';
  if (selected && !selected.includes('\n')) setTerm(selected);
  setShowReplace(withReplace);
  requestOpenSearchPanel();
  setUnifiedSearchActive(true);
  return true;
}

/**
 * With the bar closed, this returns false, so Escape goes on to the other key bindings.
 */
function closeBar(view: EditorView): boolean {
  const { isOpen, setIsOpen, setUnifiedSearchActive } = find.getState();
  if (!isOpen) return false;
  setIsOpen(false);
  setUnifiedSearchActive(false);
  view.focus();
  return true;
}

/**
 * Without a valid query, the library's commands would open their own panel, which is hidden here,
 * so the bar opens instead.
 */
const step = (command: Command) => (view: EditorView) =>
  getSearchQuery(view.state).valid ? command(view) : openBar(view, false);

const findKeys = Prec.highest(
  keymap.of([
    { key: keymapName('Find'), run: (view) => openBar(view, false), preventDefault: true },
    { key: keymapName('FindAndReplace'), run: (view) => openBar(view, true), preventDefault: true },
    { key: 'Escape', run: closeBar },
    { key: 'F3', run: step(findNext), shift: step(findPrevious), preventDefault: true },
    { key: keymapName('FindNext'), run: step(findNext), preventDefault: true },
    { key: keymapName('FindPrev'), run: step(findPrevious), preventDefault: true },
  ]),
);

/** An editor's part of finding. `connectFindBar` ties it to the bar. */
export const findSupport: Extension = [
  search({
    top: true,
    createPanel: hiddenSearchPanel,
    scrollToMatch: (range) => EditorView.scrollIntoView(range, { y: 'center' }),
  }),
  findKeys,
  searchMatchMarkers,
  activeSearchMatchHighlight,
];

function selectMatch(view: EditorView, from: number, to: number): void {
  view.dispatch({
    selection: { anchor: from, head: to },
    effects: EditorView.scrollIntoView(EditorSelection.range(from, to), { y: 'center' }),
  });
}

/**
 * Leaves the selection alone if nothing matches. In a long text the match is selected later, in
 * one of the turns.
 */
function selectFirstMatch(view: EditorView): void {
  if (isLong(view.state)) {
    findInTurns(view, { selectsFirst: true });
    return;
  }
  const first = matchesOf(view.state).next();
  if (!first.done) selectMatch(view, first.value.from, first.value.to);
}

const TURN_MS = 8;
/**
 * An entry means that a search is under way; `getStatus` relies on this to start no second one.
 */
const turns = new WeakMap<EditorView, ReturnType<typeof setTimeout>>();

function stopFinding(view: EditorView): void {
  clearTimeout(turns.get(view));
  turns.delete(view);
}

/** Looks through a long text, and has the bar read the number at the end. Keys and frames come between the turns. */
function findInTurns(view: EditorView, { selectsFirst = false, delay = 0 } = {}): void {
  stopFinding(view);
  // Searches the state of this moment, so a changed text needs a new run.
  const pieces = findAll(view.state);
  let isToSelect = selectsFirst;
  const takeTurn = () => {
    const until = performance.now() + TURN_MS;
    // At least one piece is taken in each turn, so even slow pieces get the search to its end.
    do {
      const piece = pieces.next();
      if (piece.done) {
        stopFinding(view);
        return find.getState().bumpStatusTick();
      }
      // A piece may hold no match; then the next one is tried.
      const [from] = piece.value.starts;
      const [to] = piece.value.ends;
      if (isToSelect && from !== undefined && to !== undefined) {
        isToSelect = false;
        selectMatch(view, from, to);
      }
    } while (performance.now() < until);
    // The fired timer keeps its entry until it is replaced here, so a status read during the turn
    // still sees the search running.
    turns.set(view, setTimeout(takeTurn));
  };
  turns.set(view, setTimeout(takeTurn, delay));
}

interface ShownFile {
  source: () => string | null;
  /** Its last piece has been loaded. */
  isWhole: () => boolean;
}

/** Puts the cursor where find in files or quick open wants it. */
function jumpToTarget(view: EditorView, file: ShownFile): void {
  const { targetLine, targetCol, targetPath, term } = find.getState();
  // A target for another file, or for one still loading, stays in the store for a later call.
  // Without a path, it fits any editor.
  if (targetLine === null || (targetPath !== null && targetPath !== file.source()) || !file.isWhole()) return;
  const { doc } = view.state;
  // Cleared before the dispatch, so that the next change in the store doesn't jump again.
  find.setState({ targetLine: null, targetCol: null, targetPath: null });
  const line = doc.line(Math.min(Math.max(1, targetLine), doc.lines));
  const position = Math.min(line.from + Math.max(0, (targetCol ?? 1) - 1), line.to);
  view.dispatch({
    selection: { anchor: position },
    effects: [
      EditorView.scrollIntoView(position, { y: 'center' }),
      ...(term ? [setSearchQuery.of(queryOfBar())] : []),
    ],
  });
  view.focus();
}

/** Has the bar find in this editor; gives back what ends it. */
export function connectFindBar(view: EditorView, file: ShownFile): () => void {
  const showMatches = (isOpen: boolean) => (isOpen ? openSearchPanel(view) : closeSearchPanel(view));
  // The last known status, shown while a long text is still being counted.
  let status = '';
  const callbacks = {
    getStatus: () => {
      const counted = countMatches(view.state);
      if (counted === null && !turns.has(view)) findInTurns(view);
      status = counted ?? status;
      return status;
    },
    onFindNext: () => void findNext(view),
    onFindPrevious: () => void findPrevious(view),
    onClose: () => void closeBar(view),
    onReplace: () => void replaceNext(view),
    onReplaceAll: () => void replaceAll(view),
  };
  find.getState().registerSearchCallbacks(callbacks);
  if (find.getState().isOpen) showMatches(true);
  // Comes after the panel is opened, because the library then takes selected text as its query.
  view.dispatch({ effects: setSearchQuery.of(queryOfBar()) });
  jumpToTarget(view, file);

  const release = find.subscribe((now, before) => {
    const changed = (...fields: (keyof typeof now)[]) => fields.some((field) => now[field] !== before[field]);
    if (changed('isOpen')) showMatches(now.isOpen);
    // Asking for the bar again selects the first match even if the term is the same.
    const isAsked = changed('openPanelTick');
    const isNewTerm = changed('term', 'matchCase', 'matchWholeWord', 'useRegex');
    if (isAsked || isNewTerm || changed('replaceTerm')) {
      view.dispatch({ effects: setSearchQuery.of(queryOfBar()) });
    }
    // A target to jump to goes before the first match, which would move the cursor elsewhere.
    if (now.targetLine !== null) jumpToTarget(view, file);
    else if (now.isOpen && now.term && (isAsked || isNewTerm)) selectFirstMatch(view);
  });
  return () => {
    release();
    stopFinding(view);
    // Another editor may have registered since; its callbacks must stay.
    if (find.getState().callbacks === callbacks) find.getState().unregisterSearchCallbacks();
  };
}

/** While a long text is being changed, its matches are not looked for at every key. */
const RECOUNT_DELAY_MS = 200;

/** The matches have changed, or which of them is the current one. */
export function updateFindBar({ view, startState, state, docChanged, selectionSet }: ViewUpdate): void {
  const { isOpen, bumpStatusTick } = find.getState();
  if (!isOpen) return;
  const hasNewQuery = !getSearchQuery(startState).eq(getSearchQuery(state));
  // Each edit starts the wait anew, so the search begins once typing pauses. A new query alone
  // starts without delay, and a moved selection needs no search, only a tick.
  if (isLong(state) && (docChanged || hasNewQuery)) {
    findInTurns(view, { delay: docChanged ? RECOUNT_DELAY_MS : 0 });
  } else if (docChanged || selectionSet || hasNewQuery) bumpStatusTick();
}
