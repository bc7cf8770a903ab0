/*
 * Lists the matches of find in files, grouped by file, with the matches already replaced shown in
 * place as old and new text. Groups merges both lists from the results store, sorts them and hands
 * each file's rows to a FileGroup. Clicks go to the functions of searchResults, which open or
 * replace matches. The replacement text comes through a getter read at the click, so that typing
 * it needs no new drawing of the list.
 */
import type { SearchMatch } from '@pelmor/contract';
import { LoaderCircle, Replace, ReplaceAll } from 'lucide-react';
import { type KeyboardEvent, memo, type ReactNode, useMemo } from 'react';
import { IconButton } from '../elements/Button';
import { renderFileTreeIcon } from '../elements/FileIcon';
import { Tip } from '../elements/Tip';
import { fileName, parentFolder, relativePath } from '../helpers/paths';
import { useActiveProject } from '../project/useAppState';
import {
  openSearchMatch,
  type ReplacedMarker,
  replaceInFiles,
  replaceMatch,
  useSearchResults,
} from './searchResults';

/**
 * The getter should keep its identity between renders, as Groups is memoized on it.
 */
interface ReplaceProps {
  /** Absent while replacing isn't offered. */
  getReplacement?: () => string;
}

const matches = (count: number): string => (count === 1 ? 'match' : 'matches');
/**
 * The "group" class here is what ACTION's group-hover and group-focus-within refer to. Without it
 * the replace buttons would stay hidden.
 */
const ROW = 'group flex min-h-6 items-center pr-1 hover:bg-hover';
const OPEN = 'flex min-w-0 flex-1 items-center gap-1.5 self-stretch text-left -outline-offset-1';
const ACTION = 'hidden size-5 group-focus-within:inline-flex group-hover:inline-flex';
/** A narrow panel must show the match, not what stands before it. */
const LEAD = 7;

/**
 * Draws the line number and the line's text around the match. A row with a replacement shows the
 * old text struck out before the new one, and any other row marks the match.
 */
function Preview({ match }: { match: SearchMatch | ReplacedMarker }): ReactNode {
  const { preview, colInPreview, matchLength, line } = match;
  // Indentation goes first, so it doesn't use up the lead. "  const value = " trims to 14
  // characters, more than 7, and is shown as "…alue = ".
  const before = preview.slice(0, colInPreview).trimStart();
  // A match that runs past the end of the preview is shown as far as the preview goes, as slice
  // stops there.
  const found = preview.slice(colInPreview, colInPreview + matchLength);
  return (
    <>
      <span className="min-w-9 shrink-0 pl-1 text-right text-xs text-text-muted tabular-nums">{line}</span>
      <span className="truncate font-mono text-sm">
        {before.length > LEAD ? `…${before.slice(-LEAD)}` : before}
        {'replacement' in match ? (
          <>
            <del className="bg-error/15">{found}</del>
            <ins className="bg-success/15 no-underline">{match.replacement}</ins>
          </>
        ) : (
          <mark className="rounded-xs bg-accent/25 text-text">{found}</mark>
        )}
        {preview.slice(colInPreview + matchLength).trimEnd()}
      </span>
    </>
  );
}

/**
 * Rows arrive sorted and hold both live matches and markers of replaced ones. A marker is told by
 * its markerId, and is drawn without buttons.
 */
function FileGroup({
  path,
  rows,
  getReplacement,
}: ReplaceProps & { path: string; rows: (SearchMatch | ReplacedMarker)[] }): ReactNode {
  const isReplacing = useSearchResults((store) => store.isReplacing);
  // Markers count neither in the number shown nor in the index given to openSearchMatch. With the
  // rows marker, A, B the header says 2 matches, and A opens with index 0 and B with 1. Once all
  // are replaced, the button for the whole file goes too.
  const live = rows.filter((row) => !('markerId' in row));
  const folder = relativePath(useActiveProject(), parentFolder(path));
  return (
    <section aria-label={fileName(path)}>
      <div className={ROW}>
        <button
          type="button"
          data-row
          title={path}
          className={`${OPEN} pl-2`}
          onClick={() => rows[0] && void openSearchMatch(rows[0], 0)}
        >
          {renderFileTreeIcon(fileName(path))}
          <span className="whole-parts flex-1 items-baseline gap-x-1.5">
            <span className="max-w-full truncate font-medium">{fileName(path)}</span>
            <span className="min-w-0 flex-1 basis-8 truncate text-xs text-text-muted">{folder}</span>
          </span>
          <span className="shrink-0 pr-1 text-xs text-text-muted">
            {live.length} <span className="@max-[240px]:sr-only">{matches(live.length)}</span>
          </span>
        </button>
        {getReplacement && live.length > 0 && (
          <Tip label="Replace all in file" align="end">
            <IconButton
              label="Replace all in file"
              disabled={isReplacing}
              className={ACTION}
              onClick={() => void replaceInFiles(getReplacement(), [path])}
            >
              <ReplaceAll size={13} />
            </IconButton>
          </Tip>
        )}
      </div>
      {rows.map((row) =>
        'markerId' in row ? (
          <div key={row.markerId} className="flex h-6 items-center gap-1.5 pr-1 opacity-70">
            <Preview match={row} />
          </div>
        ) : (
          <div key={`${row.line}:${row.col}`} className={ROW}>
            <button
              type="button"
              data-row
              className={OPEN}
              onClick={() => void openSearchMatch(row, live.indexOf(row))}
            >
              <Preview match={row} />
            </button>
            {getReplacement && (
              <Tip label="Replace match" align="end">
                <IconButton
                  label="Replace match"
                  disabled={isReplacing}
                  className={ACTION}
                  onClick={() => void replaceMatch(row, getReplacement())}
                >
                  <Replace size={13} />
                </IconButton>
              </Tip>
            )}
          </div>
        ),
      )}
    </section>
  );
}

/**
 * Moves the focus between rows with the arrow keys. Markers have no data-row and are skipped.
 */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  // Otherwise the arrow would scroll the list as well.
  event.preventDefault();
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-row]')];
  // The parent is asked, so a focused replace button counts as part of its row. Past either end
  // the index finds no row and the focus stays: from row 0, ArrowUp looks up -1.
  rows[rows.findIndex((row) => row.parentElement?.contains(document.activeElement)) + step]?.focus();
}

/**
 * The memo keeps the list from being drawn again when its parent is, as on each key typed in a
 * field. It still follows the results store by itself.
 */
const Groups = memo(function Groups({ getReplacement }: ReplaceProps): ReactNode {
  const { searchResults, replacedMatches } = useSearchResults();
  const groups = useMemo(() => {
    // The spread makes a new array, since sort works in place and would reorder the store's own.
    // Markers come first in it, and as the sort is stable, a marker stays ahead of a live match at
    // the same line and column.
    const rows = [...replacedMatches, ...searchResults].sort(
      (one, other) => one.line - other.line || one.col - other.col,
    );
    // Each path once. The rows are sorted across files here, and the filter below keeps that order
    // within each file.
    const paths = [...new Set(rows.map(({ path }) => path))];
    // By file name first, then by whole path: b/a.ts comes before a/b.ts, and two files called
    // index.ts are ordered by their folders.
    paths.sort((one, other) => fileName(one).localeCompare(fileName(other)) || one.localeCompare(other));
    return paths.map((path) => ({ path, rows: rows.filter((row) => row.path === path) }));
  }, [searchResults, replacedMatches]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys move between the buttons inside
    <div className="@container relative min-h-0 flex-1 overflow-y-auto pb-2" onKeyDown={moveFocus}>
      {groups.map((group) => (
        <FileGroup key={group.path} {...group} getReplacement={getReplacement} />
      ))}
    </div>
  );
});

/** `isSettled`: what is typed has been searched for. */
export function FileSearchResults({
  isSettled,
  getReplacement,
}: ReplaceProps & { isSettled: boolean }): ReactNode {
  const { search, searchResults, replacedMatches, isSearching, isCut, searchError } = useSearchResults();
  // Distinct files among the live matches, so three matches in two files read "3 matches in 2
  // files".
  const files = new Set(searchResults.map(({ path }) => path)).size;
  // "No results" must wait until the typed text has been searched for without an error. Markers
  // count against it, or replacing the last match would bring up the message above the replaced
  // rows.
  const isEmpty = isSettled && !isSearching && !searchError && files === 0 && replacedMatches.length === 0;
  return (
    <>
      {searchError && (
        <p
          role="alert"
          className="max-h-32 shrink-0 overflow-y-auto px-3 pt-2 text-sm break-words whitespace-pre-wrap text-error select-text"
        >
          Error running search: {searchError}
        </p>
      )}
      {search?.query && (
        <div role="status" className="shrink-0 px-3 py-1.5 text-sm break-words text-text-muted">
          {isEmpty && `No results for “${search.query}”`}
          {files > 0 &&
            `${searchResults.length} ${matches(searchResults.length)} in ${files} file${files === 1 ? '' : 's'}`}
          {isSearching && <LoaderCircle size={12} className="ml-1.5 inline animate-spin" />}
          {isCut && <p className="text-warning">The list is cut. Narrow the search to see every match.</p>}
        </div>
      )}
      <Groups getReplacement={getReplacement} />
    </>
  );
}
