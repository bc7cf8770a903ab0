import type { FileTreeNode } from '@pelmor/contract';
import { create } from 'zustand';
import { emptyTree, type TreeData } from './treeData';

/** A name that is being typed into a row: of something new, or a new one for what exists. */
export interface Naming {
  /** The row with the field. */
  path: string;
  folder: string;
  /** What comes into being; null for a rename. */
  creates: 'file' | 'document' | 'folder' | null;
  error: string | null;
  isSubmitting: boolean;
}

interface ExplorerStore {
  /** The project's own folder. */
  root: FileTreeNode | null;
  data: TreeData;
  isRootOpen: boolean;
  /** What the header's toggle did last. */
  isAllExpanded: boolean;
  expanded: string[];
  selected: string[];
  focused: string | null;
  naming: Naming | null;
  /** Rows that were cut and wait for the folder to be moved to. */
  cut: string[];
  /** A row to bring into view, once it is there. */
  scrollTo: string | null;
  isDeleting: boolean;
  isExpandingAll: boolean;
}

const ofProject = {
  data: emptyTree,
  isRootOpen: true,
  isAllExpanded: false,
  expanded: [],
  selected: [],
  focused: null,
  naming: null,
  cut: [],
  scrollTo: null,
  isDeleting: false,
  isExpandingAll: false,
};

/** What the file explorer shows. Only the functions beside it change it. */
export const useExplorerStore = create<ExplorerStore>()(() => ({ root: null, ...ofProject }));

export const startExplorer = (root: FileTreeNode): void => useExplorerStore.setState({ root, ...ofProject });

/** Opened folders, chosen and cut rows go on at the new place of what was moved or renamed. */
export function followPaths(newPathOf: (path: string) => string): void {
  useExplorerStore.setState(({ expanded, selected, focused }) => ({
    expanded: expanded.map(newPathOf),
    selected: selected.map(newPathOf),
    focused: focused && newPathOf(focused),
    cut: [],
  }));
}
