import { createHash } from 'node:crypto';
import type {
  ReplaceInFilesRequest,
  ReplaceInFilesResult,
  ReplaceMatchRequest,
  ReplaceMatchResult,
  SearchInFileRequest,
  SearchMatch,
  WindowAppState,
} from '@pelmor/contract';
import { leadsOutOf, readForChange } from '@pelmor/engine/node';
import { readText } from '../disk/readFiles';
import { writeText } from '../disk/writeText';
import { reasonOf } from '../log/reasonOf';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { isLockedInWindow } from '../project/isLockedInWindow';
import { saveUnsavedForPaths } from '../windows/unsavedTabs';
import { findEdits, locate, SEARCH_MAX_RESULTS, withoutMark } from './searchFiles';
import { checkQuery, type Edit, type SearchQuery } from './searchPattern';
import { toSearchMatch } from './toSearchMatch';

const isInProject = ({ activeDirectory }: WindowAppState, path: string): boolean =>
  Boolean(activeDirectory) && !leadsOutOf(activeDirectory ?? '', path);

export async function searchInFile(
  state: WindowAppState,
  request: SearchInFileRequest,
): Promise<SearchMatch[]> {
  if (!request.query || !isInProject(state, request.path)) return [];
  try {
    const text = withoutMark((await readText(request.path)) ?? '');
    const edits = (await findEdits(request, text)).slice(0, SEARCH_MAX_RESULTS);
    return [...locate(text, edits)].map((found) => toSearchMatch(request.path, found));
  } catch {
    return [];
  }
}

type Choose = (text: string, edits: Edit[]) => Edit[];

/** Replaces the chosen matches of one file, and gives back the texts written; none when nothing changed. */
async function replaceInFile(
  state: WindowAppState,
  path: string,
  request: SearchQuery & { replacement: string },
  choose: Choose = (_text, edits) => edits,
): Promise<string[]> {
  if (!isInProject(state, path)) throw new Error('It lies outside the project.');
  if (await isLockedInWindow(state, path)) throw new Error('The project is locked.');
  const { failed } = await saveUnsavedForPaths([path]);
  if (failed.length > 0) throw new Error('Its unsaved changes could not be saved first.');
  const whole = await readForChange(path);
  if (whole === null) throw new Error('It does not exist any more.');

  const text = withoutMark(whole);
  const replacement = text.includes('\r\n')
    ? request.replacement.replace(/\r?\n/g, '\r\n')
    : request.replacement;
  const edits = choose(text, await findEdits(request, text, replacement));
  const pieces = edits.map(
    ({ start, text: replaced }, index) => text.slice(edits[index - 1]?.end ?? 0, start) + replaced,
  );
  const changed = pieces.join('') + text.slice(edits.at(-1)?.end ?? 0);
  if (changed === text) return [];

  const mark = whole.slice(0, whole.length - text.length);
  await writeText(path, mark + changed, createHash('sha256').update(whole).digest('hex'));
  // The watcher is silent about documents that the core writes, but tabs and links must follow.
  const event = { path, project: state.activeDirectory ?? '', watcherId: state.id ?? '' };
  windowEventBroadcaster.emitToOthers(
    null,
    path.endsWith('.pelm') ? 'document:changed' : 'file:changed',
    event,
  );
  return edits.map((edit) => edit.text);
}

function patternProblem(request: SearchQuery): string | undefined {
  try {
    checkQuery(request);
    return request.query ? undefined : 'Invalid pattern: it is empty.';
  } catch (failure) {
    return `Invalid pattern: ${(failure as Error).message}`;
  }
}

export async function replaceMatch(
  state: WindowAppState,
  request: ReplaceMatchRequest,
): Promise<ReplaceMatchResult> {
  const { path, line, col } = request;
  const error = patternProblem(request);
  if (error) return { success: false, updatedPaths: [], error };
  const nearest: Choose = (text, edits) => {
    const distances = [...locate(text, edits)].map((found) =>
      found.line === line ? Math.abs(found.index + 1 - col) : Infinity,
    );
    const least = distances.reduce((one, other) => Math.min(one, other), Infinity);
    return least === Infinity ? [] : edits.slice(distances.indexOf(least)).slice(0, 1);
  };
  try {
    const [replacement] = await replaceInFile(state, path, request, nearest);
    return replacement === undefined
      ? { success: false, updatedPaths: [] }
      : { success: true, updatedPaths: [path], replacement };
  } catch (failure) {
    return { success: false, updatedPaths: [], error: `File read/write failed. ${reasonOf(failure)}` };
  }
}

export async function replaceInFiles(
  state: WindowAppState,
  request: ReplaceInFilesRequest,
): Promise<ReplaceInFilesResult> {
  const error = patternProblem(request);
  if (error) return { replacedCount: 0, updatedPaths: [], error };
  const replacements: Record<string, string[]> = {};
  const failures: { path: string; reason: string }[] = [];
  for (const path of new Set(request.paths)) {
    try {
      const written = await replaceInFile(state, path, request);
      if (written.length > 0) replacements[path] = written;
    } catch (failure) {
      failures.push({ path, reason: reasonOf(failure) });
    }
  }
  const replacedCount = Object.values(replacements).reduce((count, { length }) => count + length, 0);
  return { replacedCount, updatedPaths: Object.keys(replacements), replacements, failures };
}
