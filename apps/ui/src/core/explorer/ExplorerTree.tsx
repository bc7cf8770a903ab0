import type { TreeInstance } from '@headless-tree/core';
import type { FileTreeNode } from '@pelmor/contract';
import { useVirtualizer } from '@tanstack/react-virtual';
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { bridge } from '../bridge';
import { classes } from '../elements/classes';
import { parentFolder } from '../file-system/paths';
import { isOsFilesDrag, isTreeNodeDrag } from './dropFiles';
import { FileTreeRow, ROW_HEIGHT, rowId } from './FileTreeRow';
import { showFileMenu, targetOf } from './showFileMenu';
import { pressTreeKey, selectOnly } from './treeKeys';
import { useExplorerStore } from './useExplorerStore';
import { folderOfRow, useTreeRows } from './useTreeRows';

const HIGHLIGHT_MS = 600;
const SCROLL_FEEDBACK_MS = 800;

/** The event also comes for every row and label that is left. */
function isOver({ clientX, clientY }: { clientX: number; clientY: number }, area: Element): boolean {
  const { left, right, top, bottom } = area.getBoundingClientRect();
  return clientX > left && clientX < right && clientY > top && clientY < bottom;
}

/** Forgets over which row something is dragged. */
function clearDragTarget(tree: TreeInstance<FileTreeNode>): void {
  if (!tree.getDragTarget()) return;
  tree.getDataRef<{ lastDragCode?: string }>().current.lastDragCode = undefined;
  tree.applySubStateUpdate('dnd', (dragging) => ({ ...dragging, dragTarget: undefined }));
}

/** True while something is dragged over the space that has no rows. */
function useRootHighlight() {
  const [isOn, setIsOn] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const set = (value: boolean) => {
    clearTimeout(timer.current);
    // No event tells that a drag has ended elsewhere.
    if (value) timer.current = setTimeout(() => setIsOn(false), HIGHLIGHT_MS);
    setIsOn(value);
  };
  return [isOn, set] as const;
}

/** Tells the core which item its keys are for. */
function useFocusReport(hasFocus: boolean): void {
  const focused = useExplorerStore((store) => store.focused ?? store.selected[0] ?? null);
  useEffect(() => {
    bridge.files.setTreeFocusState(hasFocus ? targetOf(focused) : null);
  }, [hasFocus, focused]);
}

/** The rows of a project. The container keeps the focus, so that a row may scroll away and come back. */
export function ExplorerTree({ root, activeFile }: { root: string; activeFile: string | null }): ReactNode {
  const { data, expanded, selected, focused, naming, cut, scrollTo } = useExplorerStore();
  const tree = useTreeRows(root);
  const rows = tree.getItems();
  const area = useRef<HTMLDivElement>(null);
  const [hasFocus, setHasFocus] = useState(false);
  const [marked, setMarked] = useState<string | null>(null);
  const [isOverRoot, setIsOverRoot] = useRootHighlight();
  const scrollTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useFocusReport(hasFocus);

  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => area.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: 10,
  });

  useEffect(() => {
    if (activeFile) selectOnly(tree, activeFile);
    else useExplorerStore.setState({ selected: [] });
    if (activeFile && !area.current?.contains(document.activeElement)) {
      useExplorerStore.setState({ focused: activeFile });
    }
  }, [activeFile, tree]);

  useEffect(() => {
    const index = scrollTo ? rows.findIndex((row) => row.getId() === scrollTo) : -1;
    if (index < 0) return;
    virtualizer.scrollToIndex(index, { align: 'auto' });
    useExplorerStore.setState({ scrollTo: null });
  }, [scrollTo, rows, virtualizer]);

  // A new name was given or dropped: the keys are the tree's again.
  const isNaming = naming !== null;
  useEffect(() => {
    if (isNaming) return () => void (document.activeElement === document.body && area.current?.focus());
  }, [isNaming]);

  useEffect(() => {
    if (!marked) return;
    const unmark = () => setMarked(null);
    window.addEventListener('pointerdown', unmark);
    window.addEventListener('keydown', unmark);
    return () => {
      window.removeEventListener('pointerdown', unmark);
      window.removeEventListener('keydown', unmark);
    };
  }, [marked]);

  const showMenu = (event: MouseEvent<HTMLElement>) => {
    event.preventDefault();
    event.stopPropagation();
    const clicked = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-path]') : null;
    // Asked for by key, the event only knows the tree.
    const isByKey = event.button !== 2;
    const path = isByKey ? focused : clicked?.dataset.path;
    const place = isByKey && path && document.getElementById(rowId(path))?.getBoundingClientRect();
    if (path && targetOf(path)) {
      if (!selected.includes(path)) selectOnly(tree, path);
      setMarked(path);
    }
    showFileMenu(path ?? root, place ? { x: place.left + 24, y: place.bottom } : undefined);
  };

  const target = tree.getDragTarget();
  const dropFolder = target ? folderOfRow(target.item, root) : isOverRoot ? root : null;
  const { onDrop, ref: register, ...container } = tree.getContainerProps('Files');

  return (
    <div
      {...container}
      role="tree"
      ref={(element) => {
        area.current = element;
        register(element);
      }}
      tabIndex={0}
      aria-multiselectable
      aria-activedescendant={focused ? rowId(focused) : undefined}
      className={classes(
        'explorer-scroll relative h-full overflow-x-hidden overflow-y-auto outline-none',
        dropFolder === root && 'shadow-[inset_0_0_0_1px_var(--accent)]',
      )}
      onFocus={() => setHasFocus(true)}
      onBlur={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget)) setHasFocus(false);
      }}
      onKeyDown={(event) => {
        pressTreeKey(event, tree, Math.floor(event.currentTarget.clientHeight / ROW_HEIGHT) - 1);
      }}
      onClick={(event) => {
        if (event.target === event.currentTarget) useExplorerStore.setState({ selected: [] });
      }}
      onContextMenu={showMenu}
      onDragOver={(event) => {
        if (!isOsFilesDrag(event) && !isTreeNodeDrag(event)) return;
        event.preventDefault();
        clearDragTarget(tree);
        setIsOverRoot(true);
      }}
      onDragLeave={(event) => {
        if (isOver(event, event.currentTarget)) return;
        clearDragTarget(tree);
        setIsOverRoot(false);
      }}
      onDrop={(event) => {
        setIsOverRoot(false);
        onDrop(event);
      }}
      onScroll={({ currentTarget }) => {
        currentTarget.classList.add('is-scrolling');
        clearTimeout(scrollTimer.current);
        scrollTimer.current = setTimeout(
          () => currentTarget.classList.remove('is-scrolling'),
          SCROLL_FEEDBACK_MS,
        );
      }}
    >
      <div role="presentation" className="relative" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index }) => {
          const row = rows[index];
          if (!row) return null;
          const path = row.getId();
          const { level, posInSet, setSize } = row.getItemMeta();
          return (
            <FileTreeRow
              key={path}
              row={row}
              entry={row.getItemData()}
              index={index}
              level={level + 1}
              place={`${posInSet}/${setSize}`}
              isOpen={expanded.includes(path)}
              isSelected={selected.includes(path)}
              isOneOfMany={selected.length > 1}
              hasFocus={hasFocus && path === focused}
              isMarked={path === marked}
              isCut={cut.includes(path)}
              isDropTarget={path === dropFolder || (dropFolder !== root && parentFolder(path) === dropFolder)}
              naming={naming?.path === path ? naming : null}
            />
          );
        })}
      </div>
      {data.folders.get(root)?.length === 0 && !naming && (
        <p className="absolute inset-x-0 top-2 px-4 text-sm text-text-muted">
          This project has no files yet.
        </p>
      )}
    </div>
  );
}
