/*
 * Draws one row of the tree at a height worked out from its index, since only the rows near the
 * view are in the document. What it shows comes in through its properties, apart from the hover,
 * which it keeps itself. Clicks, keys and drags on a row are left to bubble up to the tree, which
 * finds the row again. The button of a folder is the exception: it reads the store and opens or
 * closes folders directly.
 */
import type { FileTreeNode } from '@pelmor/contract';
import { ChevronRight, ChevronsDownUp, ChevronsUpDown } from 'lucide-react';
import { memo, type ReactNode, useState } from 'react';
import { classes } from '../elements/classes';
import { renderFileTreeIcon } from '../elements/FileIcon';
import { FileName } from '../elements/FileName';
import { Tip } from '../elements/Tip';
import { INHERITED_CONFIG_FILE_NAME } from '../helpers/inheritedConfig';
import { isInside } from '../helpers/paths';
import { collapseAll, expandAll } from './folders';
import { rowGitStatusClass } from './gitStatusColor';
import { NodeRenameInput } from './NodeRenameInput';
import { type Naming, useExplorerStore } from './useExplorerStore';

/**
 * In pixels. The tree reserves its scroll height and counts the rows of a page with the same
 * number, and rows aren't measured, so a row must not grow: the one with index 10 starts at 220.
 */
export const ROW_HEIGHT = 22;
/**
 * In pixels for each level. At level 3 the guides are 2 * 12 + 1 = 25 wide, which leaves room for
 * lines at 0, 12 and 24; at level 1 they are 1 wide, a single line.
 */
const INDENT = 12;

/**
 * The tree finds rows by this id too, for the active descendant and the menu's place. An id may
 * not contain spaces, so the path is encoded: `a b.md` gives `tree-row-a%20b.md`.
 */
export const rowId = (path: string): string => `tree-row-${encodeURIComponent(path)}`;

/** A thin line for each level above. */
const guidesOf = (level: number) => ({
  width: (level - 1) * INDENT + 1,
  background: `repeating-linear-gradient(to right, var(--ui-line) 0 1px, transparent 1px ${INDENT}px)`,
});

/**
 * The memo compares these one by one by identity, so an entry or a naming that hasn't changed must
 * stay the same object for the row to be skipped.
 */
interface FileTreeRowProps {
  entry: FileTreeNode;
  index: number;
  /**
   * Counts from 1, as aria-level does; the tree adds 1 to the level it gets.
   */
  level: number;
  /** Its place among the entries of its folder. */
  position: number;
  siblings: number;
  isOpen: boolean;
  isSelected: boolean;
  /** More rows than this one are selected. */
  isOneOfMany: boolean;
  /**
   * Only drawn as focus: the real one stays on the tree.
   */
  hasFocus: boolean;
  /** Its menu is open. */
  isMarked: boolean;
  isCut: boolean;
  /**
   * Also true for the entries directly in the folder that would take the drop. For the root, the
   * tree draws a frame instead.
   */
  isDropTarget: boolean;
  naming: Naming | null;
}

function FolderButton({ path }: { path: string }): ReactNode {
  // The folder itself doesn't count: with only `src` open the button expands, with `src/api` open
  // as well it collapses. The selector gives a boolean, so the button is drawn again only when
  // that answer flips.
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
          // Otherwise the tree would take this as a click on the row as well.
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
  // Only the text is replaced; the row's aria-label still has the real name.
  if (entry.name === INHERITED_CONFIG_FILE_NAME) {
    return (
      <span className="flex min-w-0 items-center gap-1.5 text-sm text-text-muted">
        <span className="truncate">Config Inheritance</span>
        <span className="rounded-xs border border-border px-1 text-2xs">inherited</span>
      </span>
    );
  }
  return <FileName name={entry.name} className={rowGitStatusClass(entry)} />;
}

/** One file or folder. It is drawn again only when something about it changes, however fast the tree scrolls. */
export const FileTreeRow = memo(function FileTreeRow(properties: FileTreeRowProps): ReactNode {
  const { entry, index, level, isOpen, isSelected, hasFocus, isDropTarget, naming } = properties;
  // A state and not just a style, so that only a row under the pointer mounts the button and its
  // subscription to the store.
  const [isHovered, setIsHovered] = useState(false);
  const isFolder = entry.type === 'folder';

  return (
    // biome-ignore lint/a11y/useFocusableInteractive: The tree keeps the focus, so that it outlives its rows.
    <div
      role="treeitem"
      aria-label={entry.name}
      aria-level={level}
      aria-posinset={properties.position}
      aria-setsize={properties.siblings}
      aria-expanded={isFolder ? isOpen : undefined}
      aria-selected={isSelected}
      id={rowId(entry.path)}
      data-path={entry.path}
      draggable={!naming}
      className={classes(
        'absolute left-0 flex w-full items-center gap-1 border border-transparent pr-1 whitespace-nowrap hover:bg-hover',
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
        top: index * ROW_HEIGHT,
        paddingLeft: level * INDENT + 6,
      }}
      onPointerEnter={() => setIsHovered(true)}
      onPointerLeave={() => setIsHovered(false)}
    >
      <span aria-hidden className="absolute inset-y-0 left-[15px]" style={guidesOf(level)} />
      {isFolder ? (
        <ChevronRight
          aria-hidden
          size={16}
          className={classes('shrink-0 text-text-muted', isOpen && 'rotate-90')}
        />
      ) : (
        <span className="flex w-5 shrink-0 justify-center">{renderFileTreeIcon(entry.name)}</span>
      )}
      {naming ? (
        <NodeRenameInput name={naming.creates ? '' : entry.name} isFolder={isFolder} naming={naming} />
      ) : (
        <Label entry={entry} />
      )}
      {isFolder && isHovered && !naming && <FolderButton path={entry.path} />}
    </div>
  );
});
