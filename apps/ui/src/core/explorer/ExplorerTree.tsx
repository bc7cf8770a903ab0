import { useVirtualizer } from '@tanstack/react-virtual';
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { bridge } from '../bridge';
import { classes } from '../elements/classes';
import { rememberPlace } from '../focus/rememberPlace';
import { parentFolder } from '../helpers/paths';
import { FileTreeRow, ROW_HEIGHT, rowId } from './FileTreeRow';
import { openRow } from './openRow';
import { showFileMenu, targetOf } from './showFileMenu';
import { TREE_ID } from './toggleExplorer';
import { pressTreeKey, selectOnly } from './treeKeys';
import { useExplorerStore } from './useExplorerStore';
import { rowAt, useTreeDragging } from './useTreeDragging';
import { indexOfRow, useTreeRows } from './useTreeRows';

const OVERSCAN = 10;
const SCROLL_FEEDBACK_MS = 800;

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
  const scrollTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useFocusReport(hasFocus);

  // As many rows as ever were near the view. One that scrolls away lends its elements to one that comes in, and they
  // stay in one order: making and moving elements would cost more than all the rest.
  const slots = useRef(0);
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => area.current,
    estimateSize: () => ROW_HEIGHT,
    rangeExtractor: ({ startIndex, endIndex, count }) => {
      slots.current = Math.max(slots.current, endIndex - startIndex + 1 + 2 * OVERSCAN);
      const first = Math.max(0, Math.min(startIndex - OVERSCAN, count - slots.current));
      const near = Array.from({ length: Math.min(slots.current, count) }, (_, place) => first + place);
      // The field keeps what is typed into it, also while its row is out of view.
      const named = indexOfRow(tree, naming?.path ?? null);
      return named < 0 || near.includes(named) ? near : [...near, named];
    },
  });
  const shown = virtualizer
    .getVirtualItems()
    .map(({ index }) => index)
    .sort((one, other) => (one % slots.current) - (other % slots.current));
  const { dropFolder, handlers } = useTreeDragging(tree, root);

  useEffect(() => {
    tree.registerElement(area.current);
    return () => tree.registerElement(null);
  }, [tree]);

  useEffect(() => {
    const { shownFile, selected } = useExplorerStore.getState();
    // It was opened from its row, or renamed, and by now other rows are selected.
    if (activeFile === shownFile && (selected.length !== 1 || selected[0] !== activeFile)) return;
    useExplorerStore.setState({ shownFile: activeFile });
    // Delete would be for another row than the one that shows the focus.
    if (area.current?.contains(document.activeElement)) return;
    if (activeFile) selectOnly(tree, activeFile);
    else useExplorerStore.setState({ selected: [] });
    if (activeFile) useExplorerStore.setState({ focused: activeFile });
  }, [activeFile, tree]);

  const wantedIndex = indexOfRow(tree, scrollTo);
  useEffect(() => {
    if (wantedIndex < 0) return;
    virtualizer.scrollToIndex(wantedIndex, { align: 'auto' });
    useExplorerStore.setState({ scrollTo: null });
  }, [wantedIndex, virtualizer]);

  // A new name was given or dropped: the keys are the tree's again. Its row may go before the answer comes, and the
  // editor would take them.
  const hasField = indexOfRow(tree, naming?.path ?? null) >= 0;
  useEffect(() => {
    if (hasField) return () => void (document.activeElement === document.body && area.current?.focus());
  }, [hasField]);

  useEffect(() => {
    if (!marked) return;
    const unmark = () => setMarked(null);
    // Also those that a menu or a name's field keeps to itself.
    window.addEventListener('pointerdown', unmark, true);
    window.addEventListener('keydown', unmark, true);
    return () => {
      window.removeEventListener('pointerdown', unmark, true);
      window.removeEventListener('keydown', unmark, true);
    };
  }, [marked]);

  const showMenu = (event: MouseEvent<HTMLElement>) => {
    event.preventDefault();
    event.stopPropagation();
    // Asked for by key, the event only knows the tree.
    const isByKey = event.button !== 2;
    const path = isByKey ? focused : rowAt(tree, event.target)?.getId();
    const place = isByKey && path && document.getElementById(rowId(path))?.getBoundingClientRect();
    if (path && targetOf(path)) {
      if (!selected.includes(path)) selectOnly(tree, path);
      setMarked(path);
    }
    showFileMenu(path ?? root, place ? { x: place.left + 24, y: place.bottom } : undefined);
  };

  const click = (event: MouseEvent) => {
    const row = rowAt(tree, event.target);
    if (!row) return useExplorerStore.setState({ selected: [] });
    row.getProps().onClick(event);
    if (row.isFolder() || event.shiftKey || event.ctrlKey || event.metaKey) return;
    void openRow(row.getId(), { place: rememberPlace(), isPreview: true });
  };

  return (
    <div
      {...handlers}
      ref={area}
      id={TREE_ID}
      role="tree"
      aria-label="Files"
      tabIndex={0}
      aria-multiselectable
      // Its row may be in a closed folder, or far from the view.
      aria-activedescendant={
        focused && shown.includes(indexOfRow(tree, focused)) ? rowId(focused) : undefined
      }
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
      onClick={click}
      onDoubleClick={(event) => {
        const row = rowAt(tree, event.target);
        if (row && !row.isFolder()) void openRow(row.getId(), { place: rememberPlace() });
      }}
      onContextMenu={showMenu}
      onScroll={({ currentTarget }) => {
        if (!currentTarget.classList.contains('is-scrolling')) currentTarget.classList.add('is-scrolling');
        clearTimeout(scrollTimer.current);
        scrollTimer.current = setTimeout(
          () => currentTarget.classList.remove('is-scrolling'),
          SCROLL_FEEDBACK_MS,
        );
      }}
    >
      <div role="presentation" className="relative" style={{ height: virtualizer.getTotalSize() }}>
        {shown.map((index) => {
          const row = rows[index];
          if (!row) return null;
          const { itemId: path, level, posInSet, setSize } = row.getItemMeta();
          return (
            <FileTreeRow
              key={naming?.path === path ? naming.id : index % slots.current}
              entry={data.entries.get(path) ?? row.getItemData()}
              index={index}
              level={level + 1}
              position={posInSet + 1}
              siblings={setSize}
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
