/*
 * Shows the history of the document in the active tab, with its filter, its tools and a card for a
 * request that is still running. Showing the panel or changing the document loads the entries into
 * the history store, from which the panel takes them only if they belong to this document.
 * `useEntryFilter` narrows them to `found`, which the list draws, while the tools get both lists.
 * When nothing is found, `body` chooses the message that explains why.
 */
import type { HistoryEntry } from '@pelmor/contract';
import { type ReactNode, useEffect, useState } from 'react';
import { bridge } from '../../bridge';
import { useActiveProject } from '../../project/useAppState';
import { useRunStore } from '../../request-engine/stores/useRunStore';
import { useActiveDocumentTab } from '../../tabs/usePanelTabs';
import { HistoryRunningCard } from '../card/HistoryRunningCard';
import { baseNameOf } from '../entries/entryActions';
import { historyRelativePath } from '../entries/formatting';
import { useHistoryStore } from '../useHistoryStore';
import { EntryList } from './EntryList';
import { FilterBar } from './FilterBar';
import { clearEntries, loadDocumentHistory } from './loadEntries';
import { PanelMessage } from './PanelMessage';
import { useEntryFilter } from './useEntryFilter';
import { Spinner, useEntryTools } from './useEntryTools';
import { useSelection } from './useSelection';

/**
 * One shared array, since a new `[]` from the store's selector would count as a change on each
 * call.
 */
const NO_ENTRIES: HistoryEntry[] = [];

/** The recorded requests of the active document. */
export function FileHistoryPanel({ isShown }: { isShown: boolean }): ReactNode {
  const project = useActiveProject() ?? '';
  const { data: tab } = useActiveDocumentTab();
  const document = tab?.source;
  // The store holds the entries of one document at a time. After a switch of tabs it may still
  // hold the previous one's, which must not appear here.
  const entries = useHistoryStore((store) =>
    store.currentFilePath === document ? store.entries : NO_ENTRIES,
  );
  // Without a tab the lookup finds no run, so nothing counts as running.
  const isRunning = useRunStore((runs) => Boolean(runs[tab?.id ?? '']?.run));

  // Holds the document that was read and not just a flag, so that changing tabs shows the loading
  // message again without a reset.
  const [loaded, setLoaded] = useState<string>();
  // A hidden panel doesn't read. As `isShown` is a dependency, the entries are read again each
  // time the panel comes back into view.
  useEffect(() => {
    if (!document || !project) useHistoryStore.getState().clearEntries();
    else if (isShown) void loadDocumentHistory(project, document).then(() => setLoaded(document));
  }, [project, document, isShown]);

  const { filter, changeFilter, found, isSearching } = useEntryFilter(entries, false);
  const selection = useSelection();
  const { menu, bar } = useEntryTools({
    ...{ project, entries, found, isSearching, selection },
    exportable: entries,
    exportFolders: ['request-history', baseNameOf(document ?? '', 'unknown')],
    clearQuestion: `Clear the history of ${historyRelativePath(document ?? '', project)}? This cannot be undone.`,
    // The request to the core has already started when `clearEntries` gets its promise. The last
    // argument picks out the entries of this document by their path.
    clearAll: () =>
      clearEntries(
        project,
        bridge.history.clear(project, document ?? ''),
        ({ filePath }) => filePath === document,
      ),
  });

  // The order of the checks matters. Entries that were found stay visible during a new load or
  // search, and loading comes before the messages that claim there is nothing.
  function body(): ReactNode {
    if (!document)
      return <PanelMessage hint="Open a .pelm request file to see its history">No file open</PanelMessage>;
    // The key makes a new list for another document, so its scroll position and open cards aren't
    // carried over.
    if (found.length > 0)
      return (
        <EntryList
          key={document}
          entries={found}
          project={project}
          query={filter.search.trim()}
          selection={selection}
        />
      );
    // Without a project nothing is ever loaded, so waiting for `loaded` would show this message
    // forever.
    if (isSearching || (project && loaded !== document)) return <PanelMessage>Loading…</PanelMessage>;
    if (isRunning)
      return (
        <PanelMessage>Waiting for response. History entry will appear when execution finishes.</PanelMessage>
      );
    // Entries exist but none were found, so the filter has excluded them.
    if (entries.length > 0) return <PanelMessage>No results for "{filter.search}"</PanelMessage>;
    return (
      <PanelMessage hint="History is recorded each time you send a request">No history yet</PanelMessage>
    );
  }

  return (
    <section aria-label="History" className="flex h-full flex-col">
      <FilterBar filter={filter} onChange={changeFilter} wholeDays={false} showsPeriods={entries.length > 0}>
        {isRunning && (
          <span className="flex items-center gap-1 px-1 text-xs text-accent">
            <Spinner /> Running
          </span>
        )}
        {menu}
      </FilterBar>
      {bar}
      {document && isRunning && <HistoryRunningCard />}
      {body()}
    </section>
  );
}
