/*
 * Builds the actions menu and the selection bar of a history panel, and runs the exports and
 * deletions started from them. Both are returned as nodes, so the panel decides where they go.
 * Each action goes through `run`, which marks the work as under way, disables the conflicting
 * controls and leaves selection mode afterwards. What is selected is kept by the caller's
 * `Selection`, and this code only matches its ids against the lists it is given.
 */
import type { HistoryEntry } from '@pelmor/contract';
import { Ellipsis, LoaderCircle, X } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { Button, IconButton } from '../../elements/Button';
import { ConfirmDialog } from '../../elements/ConfirmDialog';
import { menuClasses } from '../../elements/menuClasses';
import { exportEntries } from '../entries/entryActions';
import { deleteHistoryEntries } from './loadEntries';
import type { Selection } from './useSelection';

interface EntryToolsProps {
  project: string;
  entries: HistoryEntry[];
  /** Those that pass the filter. */
  found: HistoryEntry[];
  /** Those that an export may take. */
  exportable: HistoryEntry[];
  /** `found` is still growing. */
  isSearching: boolean;
  exportFolders: string[];
  selection: Selection;
  clearQuestion: string;
  /**
   * The promise has to last until the clearing is over, because the menu shows it as busy until
   * then.
   */
  clearAll: () => Promise<void>;
}

/**
 * Hidden from screen readers, so nearby text or `aria-busy` has to tell them that work is going
 * on.
 */
export const Spinner = (): ReactNode => (
  <LoaderCircle size={12} aria-hidden className="shrink-0 animate-spin" />
);

const smallButton = 'h-6 px-2 text-xs';

/** The menu beside the search field, and the bar of selection mode. */
export function useEntryTools(properties: EntryToolsProps): { menu: ReactNode; bar: ReactNode } {
  const { project, entries, found, exportable, isSearching, exportFolders, selection } = properties;
  const [work, setWork] = useState<'exporting' | 'clearing'>();
  const [isAsking, setIsAsking] = useState(false);
  // A running search blocks exports and deletions too, since `found` would still be changing under
  // them.
  const isBusy = work !== undefined || isSearching;

  // Only an outcome of exactly `false` keeps the selection. Clearing gives undefined and so ends
  // selection mode. The work mark is removed on failure as well, or the controls would stay
  // disabled, but a rejection skips `leave`.
  async function run(kind: typeof work, action: () => Promise<unknown>): Promise<void> {
    setWork(kind);
    const outcome = await action().finally(() => setWork(undefined));
    if (outcome !== false) selection.leave();
  }
  const exportThese = (chosen: HistoryEntry[]) =>
    run('exporting', () => exportEntries(project, exportFolders, chosen));

  // Becomes `false` for an empty history, which React draws as nothing. Choosing "Select" enters
  // selection mode with no entry ticked, and "Clear all" only opens the question.
  const menu = entries.length > 0 && (
    <>
      <DropdownMenu.Root modal={false}>
        <DropdownMenu.Trigger asChild>
          <IconButton label="History actions" aria-busy={work !== undefined}>
            {work ? <Spinner /> : <Ellipsis size={14} />}
          </IconButton>
        </DropdownMenu.Trigger>
        <DropdownMenu.Portal>
          <DropdownMenu.Content align="end" sideOffset={2} collisionPadding={8} className={menuClasses.panel}>
            <DropdownMenu.Item
              className={menuClasses.row}
              disabled={selection.isSelecting}
              onSelect={() => selection.select([])}
            >
              Select
            </DropdownMenu.Item>
            <DropdownMenu.Item
              className={menuClasses.row}
              disabled={isBusy || exportable.length === 0}
              onSelect={() => exportThese(exportable)}
            >
              Export all
            </DropdownMenu.Item>
            <DropdownMenu.Separator className={menuClasses.separator} />
            <DropdownMenu.Item
              className={menuClasses.row}
              disabled={isBusy}
              onSelect={() => setIsAsking(true)}
            >
              {work === 'clearing' ? 'Clearing…' : 'Clear all'}
            </DropdownMenu.Item>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu.Root>
      {isAsking && (
        <ConfirmDialog
          variant="danger"
          message={properties.clearQuestion}
          confirmLabel="Clear all"
          onCancel={() => setIsAsking(false)}
          onConfirm={() => {
            // Closes the question before the work starts; the progress then shows as the spinner
            // on the menu button.
            setIsAsking(false);
            void run('clearing', properties.clearAll);
          }}
        />
      )}
    </>
  );
  // Selection mode itself isn't ended here, so the bar returns if entries arrive while it is still
  // on.
  if (!selection.isSelecting || entries.length === 0) return { menu, bar: null };

  // Taken from all entries rather than from `found`, so a tick survives a change of filter. Ids
  // whose entry is gone don't count.
  const selected = entries.filter(selection.has);
  const selectedForExport = exportable.filter(selection.has);
  // `every` is true for an empty list, hence the length check. With 3 of 10 entries found and
  // those 3 ticked, the button offers "Deselect all", which also drops ticks outside the filter.
  // "Select all" likewise replaces the whole selection with `found`.
  const areAllSelected = found.length > 0 && found.every(selection.has);
  const bar = (
    <div className="flex shrink-0 flex-col gap-1.5 border-b border-border p-2">
      <div className="flex items-center gap-2">
        <Button
          className={smallButton}
          disabled={isSearching}
          onClick={() => selection.select(areAllSelected ? [] : found)}
        >
          {areAllSelected ? 'Deselect all' : 'Select all'}
        </Button>
        <span className="flex-1 truncate text-xs text-text-muted">
          {selected.length > 0 && `${selected.length} selected`}
        </span>
        <IconButton label="End selection" onClick={selection.leave}>
          <X size={14} />
        </IconButton>
      </div>
      {selected.length > 0 && (
        <div className="flex gap-2 *:flex-1">
          <Button
            className={smallButton}
            disabled={isBusy || selectedForExport.length === 0}
            onClick={() => exportThese(selectedForExport)}
          >
            {work === 'exporting' && <Spinner />}
            Export ({selected.length})
          </Button>
          <Button
            className={smallButton}
            disabled={isBusy}
            onClick={() => run('clearing', () => deleteHistoryEntries(project, selected))}
          >
            Clear ({selected.length})
          </Button>
        </div>
      )}
    </div>
  );
  return { menu, bar };
}
