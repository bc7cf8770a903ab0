import type { FileTreeNode } from '@pelmor/contract';
import { ChevronRight, ChevronsDownUp, ChevronsUpDown } from 'lucide-react';
import { memo, type ReactNode, useState } from 'react';
import { classes } from '../elements/classes';
import { Tip } from '../elements/Tip';
import { isInside } from '../file-system/paths';
import { isOsFilesDrag } from './dropFiles';
import { renderFileTreeIcon } from './FileIcon';
import { collapseAll, expandAll } from './folders';
import { rowGitStatusClass } from './gitStatusColor';
import { INHERITED_CONFIG_FILE_NAME } from './inheritedConfig';
import { NodeRenameInput } from './NodeRenameInput';
import { openFileInMainTab } from './openFileInMainTab';
import { type Naming, useExplorerStore } from './useExplorerStore';
import type { TreeRow } from './useTreeRows';

export const ROW_HEIGHT = 22;
const INDENT = 12;

export const rowId = (path: string): string => `tree-row-${encodeURIComponent(path)}`;

interface FileTreeRowProps {
  row: TreeRow;
  entry: FileTreeNode;
  index: number;
  level: number;
  place: string;
  isOpen: boolean;
  isSelected: boolean;
  /** More rows than this one are selected. */
  isOneOfMany: boolean;
  hasFocus: boolean;
  /** Its menu is open. */
  isMarked: boolean;
  isCut: boolean;
  isDropTarget: boolean;
  naming: Naming | null;
}

function FolderButton({ path }: { path: string }): ReactNode {
  const hasOpenSubfolder = useExplorerStore(({ expanded }) =>
    expanded.some((open) => open !== path && isInside(path, open)),
  );
  const label = hasOpenSubfolder ? 'Collapse all' : 'Expand all';
  return (
    <Tip label={label} align="end">
      <button
        type="button"
        tabIndex={-1}
        aria-label={label}
        className="mr-1 ml-auto flex size-5 shrink-0 items-center justify-center rounded text-text-muted hover:bg-hover hover:text-text"
        onClick={(event) => {
          event.stopPropagation();
          if (hasOpenSubfolder) collapseAll(path);
          else void expandAll(path);
        }}
      >
        {hasOpenSubfolder ? <ChevronsDownUp size={13} /> : <ChevronsUpDown size={13} />}
      </button>
    </Tip>
  );
}

function Label({ entry }: { entry: FileTreeNode }): ReactNode {
  if (entry.name === INHERITED_CONFIG_FILE_NAME) {
    return (
      <span className="flex min-w-0 items-center gap-1.5 text-sm text-text-muted">
        <span className="truncate">Config Inheritance</span>
        <span className="rounded-xs border border-border px-1 text-2xs">inherited</span>
      </span>
    );
  }
  return <span className={classes('truncate', rowGitStatusClass(entry))}>{entry.name}</span>;
}

/** One file or folder. It is drawn again only when something about it changes, however fast the tree scrolls. */
export const FileTreeRow = memo(function FileTreeRow(properties: FileTreeRowProps): ReactNode {
  const { row, entry, index, level, isOpen, isSelected, hasFocus, isDropTarget, naming } = properties;
  const [isHovered, setIsHovered] = useState(false);
  const { onClick, tabIndex: _tabIndex, ...behaviour } = row.getProps();
  const isFolder = entry.type === 'folder';
  const guides = Array.from({ length: level }, (_, guide) => guide * INDENT + 15);

  return (
    // biome-ignore lint/a11y/useFocusableInteractive: The tree keeps the focus, so that it outlives its rows.
    // biome-ignore lint/a11y/useKeyWithClickEvents: The tree takes the keys for all its rows.
    <div
      {...behaviour}
      role="treeitem"
      aria-selected={isSelected}
      id={rowId(entry.path)}
      data-path={entry.path}
      draggable={!naming}
      className={classes(
        'absolute top-0 left-0 flex w-full items-center gap-1 border border-transparent pr-1 whitespace-nowrap hover:bg-hover',
        isSelected &&
          (properties.isOneOfMany ? 'bg-accent/20 hover:bg-accent/25' : 'bg-active hover:bg-active'),
        (hasFocus || properties.isMarked) && 'border-accent',
        isDropTarget && 'bg-accent/25 hover:bg-accent/25',
        isDropTarget && isFolder && 'shadow-[inset_3px_0_var(--accent)]',
        properties.isCut && 'opacity-50',
        naming && 'z-10',
      )}
      style={{
        height: ROW_HEIGHT,
        transform: `translateY(${index * ROW_HEIGHT}px)`,
        paddingLeft: level * INDENT + 6,
      }}
      onPointerEnter={() => setIsHovered(true)}
      onPointerLeave={() => setIsHovered(false)}
      // The tree hears it: between two rows, nothing is left.
      onDragLeave={undefined}
      onDragEnter={(event) => {
        event.preventDefault();
        // So that the folder's own entries stay in view.
        if (isOpen && isOsFilesDrag(event)) collapseAll(entry.path, { includeSelf: false });
      }}
      onClick={(event) => {
        onClick(event);
        if (isFolder || event.shiftKey || event.ctrlKey || event.metaKey) return;
        void openFileInMainTab(entry.path, { isPreview: true });
      }}
      onDoubleClick={() => {
        if (!isFolder) void openFileInMainTab(entry.path);
      }}
    >
      {guides.map((left) => (
        <span key={left} aria-hidden className="absolute inset-y-0 w-px bg-line" style={{ left }} />
      ))}
      {isFolder ? (
        <ChevronRight
          aria-hidden
          size={16}
          className={classes(
            'shrink-0 text-text-muted transition-transform duration-75',
            isOpen && 'rotate-90',
          )}
        />
      ) : (
        <span className="flex w-5 shrink-0 justify-center">{renderFileTreeIcon(entry.name)}</span>
      )}
      {naming ? (
        <NodeRenameInput name={naming.creates ? '' : entry.name} naming={naming} />
      ) : (
        <Label entry={entry} />
      )}
      {isFolder && isHovered && !naming && <FolderButton path={entry.path} />}
    </div>
  );
});
