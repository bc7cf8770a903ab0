/*
 * Replaces matches on disk, either the one nearest to a given place or those in a list of files,
 * and searches a single file. Both ways of replacing check the pattern first and then go through
 * replaceInFile, where a Choose function narrows the edits. There the order matters: guards,
 * saving of open tabs, reading, finding, splicing, writing, and last the event to the windows.
 * Matches are found afresh in the text just read, so an outdated result list can't shift an edit.
 */
import { createHash } from 'node:crypto';
import type {
  ReplaceInFilesRequest,
  ReplaceInFilesResult,
  ReplaceMatchRequest,
  ReplaceMatchResult,
  SearchInFileRequest,
  SearchMatch,
} from '@pelmor/contract';
import { replaceInDocument } from '@pelmor/document';
import { leadsOutOf, readForChange } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { readText } from '../disk/readFiles';
import { writeText } from '../disk/writeText';
import { reasonOf } from '../log/reasonOf';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { isLockedInWindow } from '../project/isLockedInWindow';
import { projectOf } from '../windows/projectOf';
import { saveUnsavedForPaths } from '../windows/unsavedTabs';
import { getAppState } from '../windows/windowManager';
import { FILES_AT_ONCE, findEdits, isDocument, locate, SEARCH_MAX_RESULTS, withoutMark } from './searchFiles';
import { checkQuery, type Edit, type SearchQuery } from './searchPattern';
import { toSearchMatch } from './toSearchMatch';

/**
 * Without an open project no path counts as inside.
 */
const isInProject = (project: string | null, path: string): boolean =>
  project !== null && !leadsOutOf(project, path);

export async function searchInFile(
  project: string | null,
  request: SearchInFileRequest,
): Promise<SearchMatch[]> {
  if (!request.query || !isInProject(project, request.path)) return [];
  try {
    // The mark goes first, so that columns agree with the search over all files. A file that reads
    // as null is searched as an empty text.
    const text = withoutMark((await readText(request.path)) ?? '');
    const edits = (await findEdits(request.path, request, text)).slice(0, SEARCH_MAX_RESULTS);
    return [...locate(text, edits)].map((found) => toSearchMatch(request.path, found));
  } catch {
    // An invalid pattern or a failed read looks the same to the caller as a file without matches.
    return [];
  }
}

/**
 * Each piece is the untouched text since the previous edit plus the replacement, so the edits must
 * be in order and must not overlap. For "x x" with "Y" at 0–1 and 2–3 the pieces are "Y" and " Y",
 * and the tail is empty. Without edits the tail is the whole text.
 */
function replaceInText(text: string, edits: Edit[]) {
  const pieces = edits.map(
    ({ start, text: replaced }, index) => text.slice(edits[index - 1]?.end ?? 0, start) + replaced,
  );
  return { text: pieces.join('') + text.slice(edits.at(-1)?.end ?? 0), isReplaced: edits.map(() => true) };
}

/**
 * Must keep the order of the edits, since splicing relies on it. The text is passed too, because
 * an edit holds offsets and no line.
 */
type Choose = (text: string, edits: Edit[]) => Edit[];

/** Replaces the chosen matches of one file. Gives back what each was replaced by; nothing when nothing changed. */
async function replaceInFile(
  event: IpcEvent,
  path: string,
  request: SearchQuery & { replacement: string },
  choose: Choose = (_text, edits) => edits,
): Promise<(string | null)[]> {
  const project = projectOf(event);
  if (!isInProject(project, path)) throw new Error('It lies outside the project.');
  if (await isLockedInWindow(getAppState(event), path)) throw new Error('The project is locked.');
  // Comes before the read, so that what is typed in an open tab is part of the text that gets
  // changed.
  const { failed } = await saveUnsavedForPaths([path]);
  if (failed.length > 0) throw new Error('Its unsaved changes could not be saved first.');
  const whole = await readForChange(path);
  if (whole === null) throw new Error('It does not exist any more.');

  // From here on offsets count without the mark. One CR LF anywhere in the text is enough for the
  // line breaks of the replacement to become CR LF: "1\n2" goes in as "1\r\n2".
  const text = withoutMark(whole);
  const replacement = text.includes('\r\n')
    ? request.replacement.replace(/\r?\n/g, '\r\n')
    : request.replacement;
  const edits = choose(text, await findEdits(path, request, text, replacement));
  const { text: changed, isReplaced } = (isDocument(path) ? replaceInDocument : replaceInText)(text, edits);
  // Tells matches that can't be replaced from no match at all, which ends quietly below.
  if (edits.length > 0 && !isReplaced.includes(true))
    throw new Error('Only names that its blocks are made of match. Change them in a text editor.');
  // Replacing "x" by "x" also ends here: nothing is written, no event goes out, and the file
  // doesn't count as updated.
  if (changed === text) return [];

  // One character if the file began with a byte-order mark, otherwise empty. The hash below is
  // taken of the whole text, mark included.
  const mark = whole.slice(0, whole.length - text.length);
  await writeText(path, mark + changed, createHash('sha256').update(whole).digest('hex'));
  // The watcher is silent about documents that the core writes, but tabs and links must follow.
  const written = { path, project: project ?? '', watcherId: getAppState(event).id ?? '' };
  windowEventBroadcaster.emitToOthers(
    null,
    path.endsWith('.pelm') ? 'document:changed' : 'file:changed',
    written,
  );
  // Pairs by index, so isReplaced must hold one entry for each edit, in the same order. Null
  // stands for a match that was left as it was.
  return edits.map((edit, index) => (isReplaced[index] ? edit.text : null));
}

function patternProblem(request: SearchQuery): string | undefined {
  try {
    checkQuery(request);
    // An empty query compiles without complaint, so it needs its own check.
    return request.query ? undefined : 'Invalid pattern: it is empty.';
  } catch (failure) {
    return `Invalid pattern: ${(failure as Error).message}`;
  }
}

export async function replaceMatch(
  event: IpcEvent,
  request: ReplaceMatchRequest,
): Promise<ReplaceMatchResult> {
  const { path, line, col } = request;
  const error = patternProblem(request);
  if (error) return { success: false, updatedPaths: [], error };
  const nearest: Choose = (text, edits) => {
    const distances = [...locate(text, edits)].map((found) =>
      found.line === line ? Math.abs(found.index + 1 - col) : Infinity,
    );
    // Spreading a very long list into Math.min could exceed the limit on arguments.
    const least = distances.reduce((one, other) => Math.min(one, other), Infinity);
    return least === Infinity ? [] : edits.slice(distances.indexOf(least)).slice(0, 1);
  };
  try {
    const [replacement] = await replaceInFile(event, path, request, nearest);
    // Tests the type and not the truth of the value, since an empty string is a valid replacement.
    // Undefined means that nothing changed, which is no error.
    return typeof replacement !== 'string'
      ? { success: false, updatedPaths: [] }
      : { success: true, updatedPaths: [path], replacement };
  } catch (failure) {
    return { success: false, updatedPaths: [], error: `File read/write failed. ${reasonOf(failure)}` };
  }
}

export async function replaceInFiles(
  event: IpcEvent,
  request: ReplaceInFilesRequest,
): Promise<ReplaceInFilesResult> {
  const error = patternProblem(request);
  if (error) return { replacedCount: 0, updatedPaths: [], error };
  const replacements: Record<string, (string | null)[]> = {};
  const failures: { path: string; reason: string }[] = [];
  // A path given twice would be rewritten twice, by two runs at the same time.
  const paths = [...new Set(request.paths)];
  for (let at = 0; at < paths.length; at += FILES_AT_ONCE) {
    // A rejection becomes a value with a reason, so one bad file doesn't stop Promise.all or the
    // batches after it.
    const some = paths.slice(at, at + FILES_AT_ONCE).map((path) =>
      replaceInFile(event, path, request).then(
        (written) => ({ path, written }),
        (failure) => ({ path, written: [], reason: reasonOf(failure) }),
      ),
    );
    for (const { path, written, ...failure } of await Promise.all(some)) {
      // A file in which nothing changed goes into neither list.
      if ('reason' in failure) failures.push({ path, ...failure });
      else if (written.length > 0) replacements[path] = written;
    }
  }
  // Nulls are matches that were left alone, so they don't count.
  const replacedCount = Object.values(replacements)
    .flat()
    .filter((text) => text !== null).length;
  return { replacedCount, updatedPaths: Object.keys(replacements), replacements, failures };
}
