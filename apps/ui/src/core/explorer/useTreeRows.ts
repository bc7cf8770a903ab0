/*
 * Builds the headless tree that the explorer draws, with the explorer store as the owner of its
 * state. The tree asks entryOf and childrenOf for its rows, and its changes of selection and focus
 * go back to the store through the setters. Drops end in moveEntries for the tree's own rows and
 * in dropFiles for files from the system. The loaders read the store without subscribing, so a
 * rebuild has to be scheduled when the entries or the row being named change.
 */
import {
  buildProxiedInstance,
  dragAndDropFeature,
  type FeatureImplementation,
  type ItemInstance,
  selectionFeature,
  syncDataLoaderFeature,
  type TreeInstance,
  type Updater,
} from '@headless-tree/core';
import { useTree } from '@headless-tree/react';
import type { FileTreeNode } from '@pelmor/contract';
import { useMemo } from 'react';
import { fileName, isInside, parentFolder } from '../helpers/paths';
import { dropFiles, isOsFilesDrag, TREE_ROWS_TYPE } from './dropFiles';
import { closeFolder, openFolder } from './folders';
import { moveEntries } from './moveEntries';
import { useExplorerStore } from './useExplorerStore';

export type TreeRow = ItemInstance<FileTreeNode>;

/** Opening reads the folder first. The rows never have the focus, their container has it. */
const ownFeature: FeatureImplementation<FileTreeNode> = {
  key: 'explorer',
  treeInstance: { updateDomFocus: () => {} },
  itemInstance: {
    expand: ({ itemId }) => void openFolder(itemId),
    collapse: ({ itemId }) => closeFolder(itemId),
  },
};

const entryOf = (path: string): FileTreeNode => {
  const { data, naming } = useExplorerStore.getState();
  const known = data.entries.get(path);
  if (known) return known;
  if (naming?.path === path) {
    const isFolder = naming.creates === 'folder';
    return { name: naming.creates === 'document' ? '.pelm' : '', path, type: isFolder ? 'folder' : 'file' };
  }
  return { name: fileName(path), path, type: 'file' };
};

const childrenOf = (folder: string): string[] => {
  const { data, naming } = useExplorerStore.getState();
  const paths = data.folders.get(folder) ?? [];
  // A new entry's row comes last: a and b become a, b and the new one. A rename has no creates and
  // adds no row. The copy keeps the store's own array out of the tree's hands.
  return naming?.creates && naming.folder === folder ? [...paths, naming.path] : [...paths];
};

/**
 * The tree hands its setters either a new value or a function of the old one.
 */
const next = <Value>(updater: Updater<Value>, value: Value): Value =>
  typeof updater === 'function' ? (updater as (value: Value) => Value)(value) : updater;

/** A row's place from the top; -1 for what doesn't show. */
export const indexOfRow = (tree: TreeInstance<FileTreeNode>, path: string | null): number =>
  path === null ? -1 : tree.getItemInstance(path).getItemMeta().index;

/** The folder that a drop on a row goes to. */
export const folderOfRow = (row: TreeRow, root: string): string => {
  const path = row.getId();
  // The root is compared by path, so it counts as a folder even when entryOf has no entry for it.
  // A drop on /p/src/a.ts goes to /p/src.
  return path === root || row.isFolder() ? path : parentFolder(path);
};

/** The rows of the open folders, and what dragging does to them. */
export function useTreeRows(root: string): TreeInstance<FileTreeNode> {
  const { data, expanded, selected, focused, naming } = useExplorerStore();
  const tree = useTree<FileTreeNode>({
    rootItemId: root,
    instanceBuilder: buildProxiedInstance,
    features: [syncDataLoaderFeature, selectionFeature, dragAndDropFeature, ownFeature],
    dataLoader: { getItem: entryOf, getChildren: childrenOf },
    getItemName: (row) => row.getItemData().name,
    isItemFolder: (row) => row.getItemData().type === 'folder',
    state: { expandedItems: expanded, selectedItems: selected, focusedItem: focused },
    // The update runs inside setState, so it starts from the newest selection and not from the one
    // last drawn.
    setSelectedItems: (updater) =>
      useExplorerStore.setState((store) => ({ selected: next(updater, store.selected) })),
    setFocusedItem: (updater) =>
      useExplorerStore.setState((store) => ({ focused: next(updater, store.focused) })),

    canReorder: false,
    // A drop on a file goes to its folder.
    canDrop: () => true,
    canDrag: () => useExplorerStore.getState().naming === null,
    createForeignDragObject: (rows) => ({
      format: TREE_ROWS_TYPE,
      data: JSON.stringify(rows.map((row) => row.getId())),
      effectAllowed: 'move',
    }),
    onDrop: (rows, { item }) => {
      const paths = rows.map((row) => row.getId());
      // Of /p/a and /p/a/b only /p/a is moved, since b goes along with it; moving both would look
      // for b at a place it has left.
      const outermost = paths.filter(
        (path) => !paths.some((other) => other !== path && isInside(other, path)),
      );
      void moveEntries(outermost, folderOfRow(item, root));
    },
    canDragForeignDragObjectOver: (dataTransfer) => isOsFilesDrag({ dataTransfer }),
    canDropForeignDragObject: (dataTransfer) => isOsFilesDrag({ dataTransfer }),
    onDropForeignDragObject: ({ files }, { item }) => void dropFiles([...files], folderOfRow(item, root)),
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: The rows are made of what these hold.
  useMemo(() => tree.scheduleRebuildTree(), [tree, data, naming?.path]);
  return tree;
}
