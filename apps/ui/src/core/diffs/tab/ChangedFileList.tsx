/*
 * Lists the changed files as a listbox that draws just the rows near the visible part. The parent
 * owns the selection: clicks and keys report a path through onSelect, and the new selected prop
 * then marks the row and scrolls to it. Focus stays on the list itself, which names the active row
 * by its id.
 */
import type { GitBranchDiff } from '@pelmor/contract';
import { useVirtualizer } from '@tanstack/react-virtual';
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef } from 'react';
import { FileName } from '../../elements/FileName';
import { fileName } from '../../helpers/paths';

/**
 * Keyed by the first letter of the status, so that R100 counts as R. Letters not listed here get
 * the info color.
 */
const DOTS: Record<string, string> = { A: 'bg-vcs-added', D: 'bg-vcs-removed', R: 'bg-vcs-modified' };
const ROW_HEIGHT = 24;

interface ChangedFileListProps {
  files: GitBranchDiff['files'];
  selected: string | undefined;
  onSelect: (path: string) => void;
}

export function ChangedFileList({ files, selected, onSelect }: ChangedFileListProps): ReactNode {
  const scroller = useRef<HTMLDivElement>(null);
  const id = useId();
  const rows = useVirtualizer({
    count: files.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: 10,
  });
  // Is -1 if nothing is selected or the selected path is not in the list.
  const index = files.findIndex(({ path }) => path === selected);
  useEffect(() => {
    if (index >= 0) rows.scrollToIndex(index);
  }, [rows, index]);
  // Stands after the hooks, which React needs to run in the same order on each render.
  if (files.length === 0) return <p className="p-4 text-center text-sm text-text-muted">No changes</p>;

  const move = (event: KeyboardEvent) => {
    // Without a selection the index is -1, so ArrowDown goes to row 0 and ArrowUp to -2, where
    // there is no file.
    const target = { ArrowDown: index + 1, ArrowUp: index - 1, Home: 0, End: files.length - 1 }[event.key];
    // Other keys keep what the browser does with them.
    if (target === undefined) return;
    event.preventDefault();
    // Past either end there is no file, and the selection stays.
    const file = files[target];
    if (file) onSelect(file.path);
  };
  return (
    <div
      ref={scroller}
      role="listbox"
      aria-label="Changed files"
      aria-activedescendant={`${id}-${index}`}
      tabIndex={0}
      className="h-full overflow-y-auto bg-panel -outline-offset-1"
      onKeyDown={move}
    >
      <div className="relative" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ index: row, start }) => {
          const { path = '', status = '' } = files[row] ?? {};
          return (
            // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the list takes the keys
            <div
              key={path}
              id={`${id}-${row}`}
              role="option"
              aria-selected={row === index}
              title={path}
              aria-label={path}
              className="absolute inset-x-0 flex items-center gap-2 border-l-2 border-transparent px-2.5 hover:bg-hover aria-selected:border-accent aria-selected:bg-active"
              style={{ top: start, height: ROW_HEIGHT }}
              onClick={() => onSelect(path)}
            >
              <span className={`size-1.5 shrink-0 rounded-full ${DOTS[status.charAt(0)] ?? 'bg-info'}`} />
              <FileName name={fileName(path)} />
            </div>
          );
        })}
      </div>
    </div>
  );
}
