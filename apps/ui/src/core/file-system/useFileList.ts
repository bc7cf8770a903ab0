/*
 * Searches a project's files as the query and mask change, keeping the last result in state. Typed
 * values pass through a debounce into an effect, which calls the same listNow that callers can use
 * directly. All requests of one mounted hook share a session id.
 */
import type { FlatListEntry } from '@pelmor/contract';
import { startTransition, useCallback, useEffect, useState } from 'react';
import { bridge } from '../bridge';
import { relativePath } from '../helpers/paths';
import { useDebouncedValue } from '../helpers/useDebouncedValue';

const DEBOUNCE_MS = 150;
const MOST_FILES = 50;

export interface ListedFile extends FlatListEntry {
  /** Relative to the project. */
  filePath: string;
}

/**
 * The project's files that match a query and pass a file mask, without `source`. `listNow` doesn't wait for the
 * debounce.
 */
export function useFileList(project: string | null, source: string | null, query: string, fileMask = '') {
  // Made by an initializer, so the id stays the same across renders.
  const [session] = useState(() => crypto.randomUUID());
  const [listed, setListed] = useState<{
    query?: string;
    fileMask?: string;
    files: ListedFile[];
    problem?: string;
  }>({
    files: [],
  });
  const debounced = useDebouncedValue(query, DEBOUNCE_MS);
  const debouncedMask = useDebouncedValue(fileMask, DEBOUNCE_MS);

  const listNow = useCallback(
    async (typed: string, mask = ''): Promise<ListedFile[]> => {
      const entries = project ? await bridge.files.flatList(project, session, typed, undefined, mask) : [];
      // The source is removed before the cut, so up to 50 other files remain.
      const others = entries.filter(({ path }) => path !== source).slice(0, MOST_FILES);
      return others.map((entry) => ({ ...entry, filePath: relativePath(project, entry.path) ?? entry.path }));
    },
    [project, session, source],
  );
  useEffect(() => {
    // Answers can arrive out of order; one that belongs to an older search is dropped.
    let isLatest = true;
    const search = { query: debounced, fileMask: debouncedMask };
    listNow(debounced, debouncedMask).then(
      (files) => isLatest && startTransition(() => setListed({ ...search, files })),
      ({ message }) => isLatest && setListed({ ...search, files: [], problem: message }),
    );
    return () => {
      isLatest = false;
    };
  }, [listNow, debounced, debouncedMask]);
  useEffect(() => () => void bridge.files.flatListCloseSession(session), [session]);

  // After "a" was listed, typing "ab" counts as loading at once, through the debounce, until the
  // answer for "ab" is stored. A failed search stores its query too, and so ends the loading.
  return { ...listed, isLoading: listed.query !== query || listed.fileMask !== fileMask, listNow };
}
