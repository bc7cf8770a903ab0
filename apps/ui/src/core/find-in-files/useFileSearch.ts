/*
 * Holds the form state of find in files and turns it into searches. Typed text is debounced first,
 * while switches take effect at once; any resulting change runs the effect that calls
 * `startSearch`. That call returns its own cancel function, which serves as the effect's cleanup,
 * so the old search is cancelled before the next one starts and when the component unmounts. The
 * results don't pass through here: they go to the store behind `startSearch`.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useCallback, useEffect, useState } from 'react';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { useSearchPanelStore } from '../find-bar/useSearchPanelStore';
import { parentFolder, relativePath } from '../helpers/paths';
import { useDebouncedValue } from '../helpers/useDebouncedValue';
import { useActiveProject } from '../project/useAppState';
import { useActiveDocumentTab } from '../tabs/usePanelTabs';
import { startSearch } from './searchResults';

const DEBOUNCE_MS = 300;
const MOST_SUGGESTIONS = 10;

const INITIAL = {
  rawQuery: '',
  rawReplaceQuery: '',
  showReplace: false,
  matchCase: false,
  matchWholeWord: false,
  useRegex: false,
  useMultiline: false,
  fileMaskEnabled: false,
  fileMask: '*.pelm',
  dirMaskEnabled: false,
  dirMask: '',
  isDirMaskEdited: false,
  includeHidden: false,
};
export type SearchFields = typeof INITIAL;

function useDirSuggestions(
  project: string | null,
  { dirMask, dirMaskEnabled, includeHidden }: SearchFields,
): string[] {
  // The part up to the last slash names the folder to list: 'api/us' gives 'api/', and 'api' gives
  // '' because `lastIndexOf` returns -1.
  const prefix = dirMask.slice(0, dirMask.lastIndexOf('/') + 1);
  const { data = [] } = useQuery({
    queryKey: cacheKeys.subfolders(project, prefix),
    queryFn: () => bridge.listDirs(prefix || undefined),
    enabled: dirMaskEnabled,
    placeholderData: keepPreviousData,
    refetchInterval: false,
  });
  // Filtering here also covers the previous folder's list, which is kept while the next one loads.
  // The character right after the prefix tells a hidden folder: for 'api/.cache' that is index 4,
  // a dot.
  return data
    .filter((folder) => folder.toLowerCase().startsWith(dirMask.toLowerCase()))
    .filter((folder) => includeHidden || folder[prefix.length] !== '.')
    .slice(0, MOST_SUGGESTIONS);
}

/** The fields of find in files; it searches whenever they have come to rest. */
export function useFileSearch() {
  // In this store `isSearching` stands for the open panel, not for a running search, hence the new
  // name.
  const { isSearching: isOpen, openTick, openWithReplaceTick } = useSearchPanelStore();
  const project = useActiveProject();
  const source = useActiveDocumentTab().data?.source;
  const [fields, setFields] = useState(INITIAL);
  const change = useCallback(
    (changed: Partial<SearchFields>) => setFields((before) => ({ ...before, ...changed })),
    [],
  );
  const { matchCase, matchWholeWord, useRegex, useMultiline, includeHidden, isDirMaskEdited } = fields;
  // The number itself is not used; a changed one makes the search effect run again with the same
  // fields.
  const [repeats, setRepeats] = useState(0);
  const searchAgain = useCallback(() => setRepeats((count) => count + 1), []);
  const query = useDebouncedValue(fields.rawQuery, DEBOUNCE_MS);
  const typedFileMask = useDebouncedValue(fields.fileMask, DEBOUNCE_MS).trim();
  const typedDirMask = useDebouncedValue(fields.dirMask, DEBOUNCE_MS).trim();
  // A mask that is switched off or blank becomes undefined, so editing it while it is off starts
  // no new search.
  const fileMask = (fields.fileMaskEnabled && typedFileMask) || undefined;
  const dirMask = (fields.dirMaskEnabled && typedDirMask) || undefined;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another project has other results, and files change
  useEffect(
    () =>
      startSearch({
        query,
        matchCase,
        matchWholeWord,
        useRegex,
        useMultiline,
        fileMask,
        dirMask,
        includeHidden,
      }),
    [
      project,
      repeats,
      openTick,
      query,
      matchCase,
      matchWholeWord,
      useRegex,
      useMultiline,
      fileMask,
      dirMask,
      includeHidden,
    ],
  );
  useEffect(() => {
    // At 0 nobody has asked for replacing yet, and mounting must not unfold the replace field.
    if (openWithReplaceTick > 0) change({ showReplace: true });
  }, [openWithReplaceTick, change]);
  // Only while the filter is off: opening a match would else narrow the search that lists it.
  const followsDocument = isOpen && !isDirMaskEdited && !fields.dirMaskEnabled;
  useEffect(() => {
    // Without a source or a resulting folder the last mask stays, rather than being emptied.
    const folder = followsDocument && source && relativePath(project, parentFolder(source));
    if (folder) change({ dirMask: folder });
  }, [followsDocument, source, project, change]);

  const dirSuggestions = useDirSuggestions(project, fields);
  // `isSettled` is false while the typed query is ahead of the one searched for, so the results
  // still belong to the older text. It doesn't cover the masks.
  return { fields, change, searchAgain, dirSuggestions, isSettled: query === fields.rawQuery };
}
