import type { FileTreeNode } from '@pelmor/contract';
import { create } from 'zustand';
import { emptyTree, type TreeData } from './treeData';

/** A name that is being typed into a row: of something new, or a new one for what exists. */
export interface Naming {
  /** Which field it is, whatever happens to its row. */
  id: string;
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
  /** The open document that the selection has followed. */
  shownFile: string | null;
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
  shownFile: null,
  naming: null,
  cut: [],
  scrollTo: null,
  isDeleting: false,
  isExpandingAll: false,
};

/** What the file explorer shows. Only the functions beside it change it. */
export const useExplorerStore = create<ExplorerStore>()(() => ({ root: null, ...ofProject }));

export const startExplorer = (root: FileTreeNode): void => useExplorerStore.setState({ root, ...ofProject });

/** Opened folders, chosen rows and a name that is being typed go on at the new place of what was moved or renamed. */
export function followPaths(newPathOf: (path: string) => string): void {
  useExplorerStore.setState(({ expanded, selected, focused, shownFile, naming }) => ({
    expanded: expanded.map(newPathOf),
    selected: selected.some((path) => newPathOf(path) !== path) ? selected.map(newPathOf) : selected,
    focused: focused && newPathOf(focused),
    shownFile: shownFile && newPathOf(shownFile),
    // The name that has just been given needs no field any more, which would take the focus.
    naming:
      naming && !naming.isSubmitting
        ? { ...naming, path: newPathOf(naming.path), folder: newPathOf(naming.folder) }
        : naming,
    cut: [],
  }));
}

/** The keys are for a name's field. Once the name is given they are the tree's again, however long that takes. */
export function isTypingName(): boolean {
  const { naming } = useExplorerStore.getState();
  return naming !== null && !naming.isSubmitting;
}

/** Selects what a task has led to. False when other rows were selected since it began: then those stay. */
export function selectResult(paths: string[], selectedBefore: string[]): boolean {
  const { selected } = useExplorerStore.getState();
  const hasFollowed = selected.length === paths.length && paths.every((path) => selected.includes(path));
  if (selected !== selectedBefore && !hasFollowed) return false;
  const [first = null] = paths;
  useExplorerStore.setState({ selected: paths, focused: first, scrollTo: first });
  return true;
}
