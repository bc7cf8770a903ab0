/*
 * Shows the history of the whole project as a filtered, foldable list with a refresh button, tools
 * and a count. Entries come from the shared history store, which `loadProjectHistory` fills. They
 * pass through `useEntryFilter`, and the matches go to the list, the tools and the footer.
 * Selection and folding live in this component, so the list and the tools work on the same state.
 * Reading starts only when the panel is shown, and a project already loaded is not read again just
 * because the panel was hidden.
 */
import { RefreshCw } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { bridge } from '../../bridge';
import { IconButton } from '../../elements/Button';
import { Tip } from '../../elements/Tip';
import { useActiveProject } from '../../project/useAppState';
import { countEntries } from '../entries/formatting';
import { useHistoryStore } from '../useHistoryStore';
import { EntryList } from './EntryList';
import { FilterBar } from './FilterBar';
import { clearEntries, loadProjectHistory } from './loadEntries';
import { PanelMessage } from './PanelMessage';
import { useEntryFilter } from './useEntryFilter';
import { Spinner, useEntryTools } from './useEntryTools';
import { useSelection } from './useSelection';

/** The recorded requests of all documents of the project. */
export function GlobalHistoryPanel({ isShown }: { isShown: boolean }): ReactNode {
  const project = useActiveProject() ?? '';
  const entries = useHistoryStore((store) => store.allEntries);
  const isLoading = useHistoryStore((store) => store.allEntriesLoading);

  const loadedProject = useRef<string>(undefined);
  // Remembers the project only if it was loaded while shown. Hiding the panel therefore keeps the
  // list, while a project change behind a hidden panel resets the mark, and the next showing
  // loads. A layout effect runs before the browser paints, so the former project's entries are not
  // drawn under the new one.
  useLayoutEffect(() => {
    if (loadedProject.current === project) return;
    loadedProject.current = isShown ? project : undefined;
    useHistoryStore.getState().setAllEntries([]);
    // The null load matters too: it takes a new load number, so an unfinished read of the former
    // project can't fill the list later.
    void loadProjectHistory(isShown ? project : null);
  }, [project, isShown]);

  const { filter, changeFilter, found, isSearching } = useEntryFilter(entries, true);
  const selection = useSelection();
  const { menu, bar } = useEntryTools({
    ...{ project, entries, found, selection },
    isSearching: isSearching || isLoading,
    exportable: found,
    exportFolders: ['global-history'],
    clearQuestion: 'Clear all history? This cannot be undone.',
    // The predicate accepts every entry, so success empties the file panel's list along with this
    // one, whatever the filter shows.
    clearAll: () => clearEntries(project, bridge.history.clearAll(project), () => true),
  });
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set());
  // Builds a new set on each call, because React skips the redraw when the state is the same
  // object.
  const toggle = (label: string) =>
    setFolded(
      new Set(folded.has(label) ? [...folded].filter((other) => other !== label) : [...folded, label]),
    );

  function body(): ReactNode {
    // Blanks alone give an empty query, just as `useEntryFilter` doesn't count them as a search.
    // Any other text is passed untrimmed.
    const query = filter.search.trim() && filter.search;
    if (found.length > 0)
      return (
        <EntryList
          entries={found}
          project={project}
          query={query}
          selection={selection}
          folding={{ folded, toggle }}
        />
      );
    // Reached only with nothing found, so early matches stay visible while a search or a refresh
    // goes on.
    if (isSearching || (isLoading && entries.length === 0))
      return (
        <PanelMessage>
          <Spinner /> {isSearching ? 'Searching…' : 'Loading history…'}
        </PanelMessage>
      );
    return <PanelMessage>{entries.length === 0 ? 'No history yet.' : 'No matching entries.'}</PanelMessage>;
  }

  return (
    <section aria-label="Global History" className="flex h-full flex-col">
      <header className="-mb-2 flex h-8 shrink-0 items-center justify-between pr-2 pl-3">
        <h2 className="truncate font-semibold">Global History</h2>
        <Tip label="Refresh">
          <IconButton label="Refresh" disabled={isLoading} onClick={() => loadProjectHistory(project)}>
            {isLoading ? <Spinner /> : <RefreshCw size={13} />}
          </IconButton>
        </Tip>
      </header>
      <FilterBar filter={filter} onChange={changeFilter} wholeDays showsPeriods>
        {menu}
      </FilterBar>
      {bar}
      {body()}
      {!isLoading && found.length > 0 && (
        <footer className="shrink-0 truncate border-t border-border px-3 py-1 text-xs text-text-muted">
          {isSearching ? 'Searching…' : countEntries(found.length)}
          {!isSearching && (filter.search || filter.period !== 'all') && ` (filtered from ${entries.length})`}
        </footer>
      )}
    </section>
  );
}
