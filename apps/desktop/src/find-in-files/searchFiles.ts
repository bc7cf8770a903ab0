/*
 * Finds matches in one text or in the files of a project. Ripgrep does the work, and the Scanner
 * takes over where ripgrep can't be started. The project search runs as a chain of generators, so
 * matches reach the caller while files are still being read, and ending the loop early shuts down
 * what is behind it. In documents a blank may also match a folded line break; findEdits and
 * findInFiles both pass such matches through withoutCode, so that what is listed and what is
 * replaced agree.
 */
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { SearchFilesRequest, SearchMatch } from '@pelmor/contract';
import { readFileBytes } from '@pelmor/engine/node';
import { isFolded } from './isFolded';
import { editsByRipgrep, RipgrepUnavailable, searchWithRipgrep } from './ripgrep';
import { Scanner } from './Scanner';
import { isSafeRelativePath, listSearchedFiles, type SearchedFiles, searchedFiles } from './searchedFiles';
import { checkQuery, type Edit, type Found, queryFor, type SearchQuery } from './searchPattern';
import { toSearchMatch } from './toSearchMatch';

/**
 * Limits what is listed, not what replaceInFiles changes.
 */
export const SEARCH_MAX_RESULTS = 200;
/**
 * Bounds the files read ahead by the scanner as well as those replaced at the same time.
 */
export const FILES_AT_ONCE = 16;

/** Columns and "^" count from behind a byte-order mark. */
export const withoutMark = (text: string): string => text.replace(/^\uFEFF/, '');

export const isDocument = (path: string): boolean => path.endsWith('.pelm');

/** Drops what goes from one line of code to the next. */
function* withoutCode(found: Iterable<Found>, lines: readonly string[]): Generator<Found> {
  for (const match of found) {
    const isAcross = match.lines.slice(match.index, match.index + match.length).includes('\n');
    // Match lines count from 1, the array from 0. The array is looked at just for a match that
    // holds a line break.
    if (!isAcross || isFolded(lines, match.line - 1)) yield match;
  }
}

/** Every match in a file's text, by the same rule as the search over all files. */
export async function findEdits(
  path: string,
  given: SearchQuery,
  text: string,
  replacement = '',
): Promise<Edit[]> {
  const search = queryFor(given, isDocument(path));
  const edits = await findAllEdits(search, text, replacement);
  // Without folds nothing is filtered, so a multiline expression may match across lines of code.
  if (!search.findsFolds) return edits;
  // Gives one entry for each edit in the same order, which lets the filter below pair them by
  // index. The set compares by identity, and withoutCode passes on the same objects.
  const found = [...locate(text, edits)];
  const kept = new Set(withoutCode(found, text.split('\n')));
  return edits.filter((_, index) => kept.has(found[index] as Found));
}

async function findAllEdits(search: SearchQuery, text: string, replacement: string): Promise<Edit[]> {
  try {
    return await editsByRipgrep(search, text, replacement);
  } catch (failure) {
    // Other errors, such as a pattern that ripgrep refuses, go to the caller and don't start the
    // scanner.
    if (!(failure instanceof RipgrepUnavailable)) throw failure;
  }
  const scanner = new Scanner(search);
  return scanner.edits(text, replacement).finally(() => scanner.close());
}

/** The lines and columns of matches, which come in the order of the text. A line may be a whole file with many. */
export function* locate(text: string, edits: Edit[]): Generator<Found> {
  // The last line has no feed and ends with the text.
  const endOfLine = (from: number) => {
    const feed = text.indexOf('\n', from);
    return feed < 0 ? text.length : feed;
  };
  let [line, lineStart, lineEnd] = [1, 0, endOfLine(0)];
  for (const { start, end } of edits) {
    while (lineEnd < start) [line, lineStart, lineEnd] = [line + 1, lineEnd + 1, endOfLine(lineEnd + 1)];
    const lines = text.slice(lineStart, end <= lineEnd ? lineEnd : endOfLine(end));
    yield { line, lines, index: start - lineStart, length: end - start };
  }
}

async function* scanFiles(
  search: SearchQuery,
  files: SearchedFiles,
  signal: AbortSignal,
): AsyncGenerator<[string, Found]> {
  const problems: string[] = [];
  const scanner = new Scanner(search);
  // A queue of reads already under way, scanned in the order of the listing.
  const reading: [path: string, text: Promise<string>][] = [];
  async function* scanOldest(): AsyncGenerator<[string, Found]> {
    const [path, read] = reading.shift() ?? ['', ''];
    const text = withoutMark(await read);
    for (const found of locate(text, await scanner.edits(text, ''))) yield [path, found];
  }
  try {
    for await (const path of listSearchedFiles(files, (problem) => problems.push(problem))) {
      if (signal.aborted) return;
      // The failure is handled at once, since the promise may wait in the queue for a while. The
      // empty text keeps the file's place there.
      const read = readFileBytes(path).then(String, ({ message }) => {
        problems.push(message);
        return '';
      });
      // With 20 files the scan begins at the 16th, five are scanned within this loop, and the
      // other 15 are left for the one below.
      if (reading.push([path, read]) === FILES_AT_ONCE) yield* scanOldest();
    }
    while (reading.length > 0) yield* scanOldest();
  } finally {
    scanner.close();
  }
  // Thrown last, after the matches of the readable files have been handed on.
  if (problems.length > 0) throw new Error(problems.join('\n'));
}

async function* findInFiles(
  search: SearchQuery,
  files: SearchedFiles,
  signal: AbortSignal,
): AsyncGenerator<[string, Found]> {
  const documentSearch = queryFor(search, true);
  // queryFor gives back the same object if folds don't matter, and then one run covers all files.
  if (documentSearch === search) return yield* findInSome(search, files, signal);
  const only = (wanted: boolean): SearchedFiles => ({
    ...files,
    // Splits the files between the two runs, so that no file is listed twice.
    isWanted: (path) => isDocument(path) === wanted && files.isWanted(path),
  });
  yield* findInSome(search, only(false), signal);
  let [readPath, lines]: [string, string[]] = ['', []];
  for await (const [path, found] of findInSome(documentSearch, only(true), signal)) {
    // Reads a document again just when a match touches several lines, and keeps its lines for
    // further matches in the same file.
    if (path !== readPath && found.lines.trimEnd().includes('\n'))
      [readPath, lines] = [path, (await readFileBytes(path).then(String, () => '')).split('\n')];
    for (const match of withoutCode([found], lines)) yield [path, match];
  }
}

async function* findInSome(
  search: SearchQuery,
  files: SearchedFiles,
  signal: AbortSignal,
): AsyncGenerator<[string, Found]> {
  try {
    yield* searchWithRipgrep(search, files, signal);
  } catch (failure) {
    // Ripgrep reports that it is unavailable before it yields a match, so the scanner can start
    // from the beginning without repeating any.
    if (!(failure instanceof RipgrepUnavailable)) throw failure;
    yield* scanFiles(search, files, signal);
  }
}

/** Sends each match as it is found. An error may come with matches: one unreadable folder doesn't end a search. */
export async function searchFiles(
  project: string | null,
  request: SearchFilesRequest,
  signal: AbortSignal,
  send: (match: SearchMatch) => void,
): Promise<{ error?: string; isCut?: boolean }> {
  if (!project) return { error: 'No active project' };
  try {
    checkQuery(request);
    const files = searchedFiles(project, request);
    // A path that can't be read is treated like a missing folder.
    const folder = await stat(join(project, files.folder)).catch(() => null);
    if (!folder?.isDirectory()) return { error: `There is no folder ${files.folder || project}.` };
    const { dirMask = '' } = request;
    // Said, since replacing would go as far.
    const ended = isSafeRelativePath(project, dirMask)
      ? {}
      : { error: `The folder ${dirMask} isn't inside the project, so the whole project was searched.` };
    let count = 0;
    for await (const [path, found] of findInFiles(request, files, signal)) {
      if (signal.aborted) break;
      // The 201st match isn't sent; it proves that there are more. Returning here also ends the
      // generators, whose finally blocks stop ripgrep or close the scanner.
      if (++count > SEARCH_MAX_RESULTS) return { ...ended, isCut: true };
      send(toSearchMatch(path, found));
    }
    return ended;
  } catch (failure) {
    // The compiler's message begins with "Invalid regular expression: ".
    return signal.aborted ? {} : { error: (failure as Error).message };
  }
}
