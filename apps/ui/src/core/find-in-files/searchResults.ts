/*
 * Holds one project-wide search and its replacements in a store outside React. Starting a search
 * puts a new search object there and streams matches in from the bridge; the replace functions
 * then work with that stored object, so query and flags stay those the listed matches came from.
 * After a replacement the affected files are searched again, as their remaining matches may have
 * moved. The identity of the search object decides whether such late results may still enter the
 * store.
 */
import type { SearchFilesRequest, SearchFlags, SearchMatch } from '@pelmor/contract';
import { toast } from 'sonner';
import { create } from 'zustand';
import { bridge } from '../bridge';
import { useFindReplaceStore } from '../find-bar/useFindReplaceStore';
import { rememberPlace } from '../focus/rememberPlace';
import { fileName } from '../helpers/paths';
import { boundBridge } from '../project/boundBridge';
import { useRevealStore } from '../sidebar/useRevealStore';
import { openFileInMainTab } from '../tabs/openFileInMainTab';

export type ReplacedMarker = SearchMatch & { replacement: string; markerId: number };
export type Search = Omit<SearchFilesRequest, 'searchId'>;

interface SearchResults {
  /** What the results were found with. Replacing uses this, never what has been typed since. */
  search: Search | null;
  searchResults: SearchMatch[];
  replacedMatches: ReplacedMarker[];
  isSearching: boolean;
  isReplacing: boolean;
  isCut: boolean;
  searchError: string | null;
}

const NOTHING = {
  searchResults: [],
  replacedMatches: [],
  isSearching: false,
  isCut: false,
  searchError: null,
};
export const useSearchResults = create<SearchResults>()(() => ({
  ...NOTHING,
  search: null,
  isReplacing: false,
}));
const { getState, setState } = useSearchResults;

const DRAW_EVERY_MS = 30;
const FILES_AT_ONCE = 16;
let searches = 0;
let markers = 0;

/** Starts a search in place of the last one, and gives back what cancels it. */
export function startSearch(search: Search): () => void {
  const searchId = ++searches;
  // Clears results, markers and error of the search before. `isReplacing` isn't part of NOTHING,
  // so a replacement that is still running keeps its lock. With an empty query the work ends here,
  // with nothing marked as running.
  setState({ ...NOTHING, search, isSearching: search.query !== '' });
  if (!search.query) return () => {};
  // Keyed by path, line and column: a match that is reported twice takes the place of its first
  // report and is listed once.
  const found = new Map<string, SearchMatch>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  // The timer calls this without an argument, so it adds nothing but the matches; the end of the
  // search passes its final state along. Resetting `timer` to undefined is what lets the next
  // result set a new one.
  const draw = (ended?: Partial<SearchResults>) => {
    clearTimeout(timer);
    timer = undefined;
    setState({ searchResults: [...found.values()], ...ended });
  };
  // Both listeners are in place before the search is started below, so that no early result is
  // missed. Results that carry another search's id are dropped.
  const stops = [
    bridge.onSearchResult(({ searchId: id, result }) => {
      if (id !== searchId) return;
      found.set(`${result.path}:${result.line}:${result.col}`, result);
      // The first result sets the timer and those that follow within 30 ms find it set: 200
      // results in that time make one store update, not 200.
      timer ??= setTimeout(draw, DRAW_EVERY_MS);
    }),
    bridge.onSearchDone(({ searchId: id, error = null, isCut = false }) => {
      if (id === searchId) draw({ isSearching: false, searchError: error, isCut });
    }),
  ];
  bridge.startSearch({ ...search, searchId });
  return () => {
    // A draw that is still pending would otherwise put these matches over those of the next
    // search.
    clearTimeout(timer);
    for (const stop of stops) stop();
    bridge.cancelSearch(searchId);
  };
}

/**
 * Picks exactly these four, so that a search's masks and `includeHidden` don't slip into requests
 * for one file or into the find bar's store.
 */
const flagsOf = ({ matchCase, matchWholeWord, useRegex, useMultiline }: SearchFlags): SearchFlags => ({
  matchCase,
  matchWholeWord,
  useRegex,
  useMultiline,
});

/** Turns replaced matches into markers, and lists what their files hold now. */
async function showReplaced(
  search: Search,
  replaced: (SearchMatch & { replacement: string })[],
  paths = [...new Set(replaced.map(({ path }) => path))],
): Promise<void> {
  const fresh: SearchMatch[] = [];
  // Takes the files in groups, each awaited before the next: 40 files go as 16, 16 and 8. Results
  // keep the order of `paths`, whichever file answers first. If one request fails, the promise
  // rejects and the list stays as it was.
  for (let at = 0; at < paths.length; at += FILES_AT_ONCE) {
    const some = paths
      .slice(at, at + FILES_AT_ONCE)
      .map((path) => bridge.searchInFile({ ...flagsOf(search), query: search.query, path }));
    for (const { results } of await Promise.all(some)) fresh.push(...results);
  }
  // A search begun during the wait has put another object here, and these matches don't belong in
  // its list.
  if (getState().search !== search) return;
  // Drops all old matches of the files searched again and appends the new ones, so these files
  // move to the end of the list. Markers from earlier replacements stay.
  setState(({ searchResults, replacedMatches }) => ({
    searchResults: [...searchResults.filter(({ path }) => !paths.includes(path)), ...fresh],
    replacedMatches: [...replacedMatches, ...replaced.map((match) => ({ ...match, markerId: ++markers }))],
  }));
}

/**
 * Lets one replacement run at a time, and none during a search or without a query; such calls
 * resolve without doing anything. Nothing is awaited between reading the flags and setting
 * `isReplacing`, so two calls can't both get through. A failure frees the lock too and still
 * reaches the caller.
 */
async function whileReplacing(replace: (search: Search) => Promise<void>): Promise<void> {
  const { search, isReplacing, isSearching } = getState();
  if (!search?.query || isReplacing || isSearching) return;
  setState({ isReplacing: true });
  await replace(search).finally(() => setState({ isReplacing: false }));
}

export const replaceMatch = (match: SearchMatch, replacement: string): Promise<void> =>
  whileReplacing(async (search) => {
    const { path, line, col } = match;
    const answer = await boundBridge().replaceMatch({
      ...flagsOf(search),
      query: search.query,
      replacement,
      path,
      line,
      col,
    });
    if (answer.success)
      return showReplaced(search, [{ ...match, replacement: answer.replacement ?? replacement }]);
    toast.error(`Nothing was replaced in ${fileName(path)}`, {
      description: answer.error ?? 'The match is no longer there, or equals its replacement.',
    });
    // Saving its draft first may have moved the matches.
    await showReplaced(search, [], [path]);
  });

/**
 * Names the file unless the reason begins with it: for `a.pelm`, "locked" becomes "a.pelm:
 * locked", while "a.pelm is locked" stays as it is.
 */
const describeFailure = ({ path, reason }: { path: string; reason: string }): string =>
  reason.startsWith(fileName(path)) ? reason : `${fileName(path)}: ${reason}`;

/** Without paths, in every file that is listed. */
export const replaceInFiles = (replacement: string, given?: string[]): Promise<void> =>
  whileReplacing(async (search) => {
    // Read before the request, as the replacements that come back are paired with this very list
    // by position.
    const { searchResults, isCut } = getState();
    const paths = given ?? [...new Set(searchResults.map(({ path }) => path))];
    const answer = await boundBridge().replaceInFiles({
      ...flagsOf(search),
      query: search.query,
      replacement,
      paths,
    });
    const { updatedPaths, replacements = {}, failures = [], error } = answer;
    if (error) toast.error('Nothing was replaced', { description: error });
    if (failures.length > 0) {
      toast.error(
        failures.length === 1 ? '1 file was left as it is' : `${failures.length} files were left as they are`,
        {
          description: failures.map(describeFailure).join('\n'),
          descriptionClassName: 'max-h-60 overflow-y-auto whitespace-pre-line',
          duration: Number.POSITIVE_INFINITY,
          closeButton: true,
        },
      );
    }
    if (isCut && !given) {
      toast.warning('Replaced in the listed files only', {
        description: 'More files may have matches. Search again.',
      });
    }
    // The nth entry for a file belongs to its nth listed match. Null means no marker for that
    // match, and a missing entry falls back to the given replacement: with three matches and
    // `['x', null]`, the first is marked with 'x', the second not at all, the third with
    // `replacement`.
    const replaced = updatedPaths.flatMap((path) =>
      searchResults
        .filter((match) => match.path === path)
        .flatMap((match, index) => {
          const written = replacements[path]?.[index];
          return written === null ? [] : { ...match, replacement: written ?? replacement };
        }),
    );
    await showReplaced(search, replaced);
  });

/** Opens a match's file, whose editor then finds the same and goes to that match. */
export async function openSearchMatch({ path, line, col }: SearchMatch, matchIndex: number): Promise<void> {
  const { search } = getState();
  // Set before the file opens, so that its editor already finds the term and flags of this search.
  if (search) useFindReplaceStore.setState({ term: search.query, ...flagsOf(search) });
  if (!(await openFileInMainTab(path, { place: rememberPlace() }))) return;
  useRevealStore.getState().requestReveal(path);
  // In one step: a file's editor goes to its first match when it is asked without a target.
  useFindReplaceStore.setState(({ openPanelTick }) => ({
    openPanelTick: openPanelTick + 1,
    isOpen: true,
    targetLine: line,
    targetCol: col,
    targetPath: path,
    targetMatchIndex: matchIndex,
  }));
}
