/*
 * Searches the project's files by query and mask and opens the chosen one. The highlight is an
 * index into the rows that useFileList gives, cut to their number. A press and Enter both end in
 * the same open function, run by leavePaletteFor, which closes the palette only if that gives
 * true. Query and mask live in the palette store and outlast this component; the index doesn't.
 */
import { Folder, ListFilter, LoaderCircle } from 'lucide-react';
import { memo, type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { IconButton } from '../elements/Button';
import { classes } from '../elements/classes';
import { renderFileTreeIcon } from '../elements/FileIcon';
import { highlightFragments } from '../elements/highlightFragments';
import { OverlayProblem, overlayFieldClasses } from '../elements/Overlay';
import { Picker, PickerRow } from '../elements/Picker';
import { showFailure } from '../elements/showFailure';
import { type ListedFile, useFileList } from '../file-system/useFileList';
import { rememberPlace } from '../focus/rememberPlace';
import { parentFolder } from '../helpers/paths';
import { useRevealStore } from '../sidebar/useRevealStore';
import { openFileInMainTab } from '../tabs/openFileInMainTab';
import { dismissPalette, leavePaletteFor } from './closePalette';
import { setQuery, usePaletteStore } from './usePaletteStore';

interface FileRowsProps {
  files: ListedFile[];
  /**
   * Has to stay the same function between renders, or memo would draw the rows anew with each key
   * typed.
   */
  onOpen: (file: ListedFile) => void;
}

/** A row's value is its index, so that the highlight keeps its place when other files come. */
const FileRows = memo(({ files, onOpen }: FileRowsProps) =>
  files.map((file, index) => {
    const folder = parentFolder(file.filePath);
    const label = (
      <>
        {highlightFragments(file.name, file.filenameFragments)}
        {folder && (
          <span className="ml-3 text-xs text-text-muted">
            <Folder size={11} className="mr-1 inline align-[-1px]" />
            {highlightFragments(folder, file.pathFragments)}
          </span>
        )}
      </>
    );
    return (
      <PickerRow
        // biome-ignore lint/suspicious/noArrayIndexKey: cmdk moves the highlight when its row unmounts
        key={index}
        value={String(index)}
        icon={renderFileTreeIcon(file.name)}
        label={label}
        isChosenOnPress
        onSelect={() => onOpen(file)}
      />
    );
  }),
);

function Busy({ children }: { children: string }): ReactNode {
  return (
    <span className="inline-flex items-center gap-1.5">
      <LoaderCircle size={13} className="animate-spin" /> {children}
    </span>
  );
}

export function QuickOpen({ project }: { project: string | null }): ReactNode {
  const { query, fileMask, isMaskShown } = usePaletteStore();
  const { files, problem, isLoading, listNow } = useFileList(project, null, query, fileMask.trim());
  const [wantedIndex, setWantedIndex] = useState(0);
  // With 7 wanted and 3 rows this gives 2. Without rows it gives -1, at which no file is found.
  const indexIn = (rows: ListedFile[]) => Math.min(wantedIndex, rows.length - 1);

  const isOpen = useRef(true);
  useEffect(() => {
    // Strict Mode runs the cleanup and then the effect again on the same ref, which would
    // otherwise stay false.
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  // Without a place from the caller, the one at the time of the call is taken, before anything is
  // awaited.
  const open = useCallback(async (file: ListedFile | undefined, place = rememberPlace()) => {
    if (!file || !isOpen.current) return false;
    useRevealStore.getState().requestReveal(file.path);
    // If the palette was closed while the tab opened, false keeps leavePaletteFor from closing an
    // overlay opened since, clearing the query and moving the focus.
    return (await openFileInMainTab(file.path, { place })) && isOpen.current;
  }, []);
  // A press is on a row that shows, so its file is known and nothing has to be listed first.
  const openPressed = useCallback((file: ListedFile) => void leavePaletteFor(() => open(file)), [open]);
  const openHighlighted = async () => {
    const place = rememberPlace();
    // The rows that show may still be those of the text before.
    const rows = isLoading ? await listNow(query, fileMask.trim()) : files;
    // Typing sets the wanted index to 0, so Enter right after typing opens the first row of the
    // new list, not one of the old rows. The place was taken before the wait for that list.
    return open(rows[indexIn(rows)], place);
  };

  const nothingFound = project ? 'No files found' : 'Open a project to search its files.';
  return (
    <Picker
      title="Files"
      hasNoHeading
      placeholder="Search files..."
      text={query}
      onText={(text) => {
        setQuery(text);
        setWantedIndex(0);
      }}
      besideField={
        <IconButton
          label="Toggle file mask filter"
          title="Toggle file mask filter"
          aria-expanded={isMaskShown}
          className={classes((isMaskShown || fileMask.trim()) && 'bg-active text-accent')}
          onClick={() => usePaletteStore.setState({ isMaskShown: !isMaskShown })}
        >
          <ListFilter size={14} />
        </IconButton>
      }
      belowField={
        isMaskShown && (
          <input
            aria-label="File mask filter"
            placeholder="File mask (e.g. *.ts, !*.json, !*.pelm)"
            spellCheck={false}
            value={fileMask}
            className={classes(overlayFieldClasses, 'h-8 border-t border-border text-sm')}
            onChange={({ target }) => usePaletteStore.setState({ fileMask: target.value })}
          />
        )
      }
      highlight={{
        value: String(Math.max(indexIn(files), 0)),
        // The picker deals in the rows' values, which are indexes as text: "4" becomes 4 here, and
        // an empty value becomes 0. In the other direction, the -1 of an empty list is raised to
        // 0.
        onValueChange: (value) => setWantedIndex(Number(value)),
      }}
      onEnter={() => leavePaletteFor(openHighlighted).catch(showFailure("Couldn't list the project's files"))}
      problems={
        problem && !isLoading && <OverlayProblem>Couldn't list the project's files: {problem}</OverlayProblem>
      }
      empty={isLoading ? <Busy>Loading files...</Busy> : !problem && nothingFound}
      footer={isLoading && files.length > 0 && <Busy>Searching…</Busy>}
      onClose={dismissPalette}
    >
      <FileRows files={files} onOpen={openPressed} />
    </Picker>
  );
}
