import type { FileTreeNode } from '@pelmor/contract';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { isInside, parentFolder } from '../helpers/paths';
import { rootLogger } from '../log/Logger';
import { foldersAbove, remainingNear, withChildren, withoutEntries } from './treeData';
import { startExplorer, useExplorerStore } from './useExplorerStore';

/** By folder, the reading that it shows: an answer that comes after that of a later reading is out of date. */
const shownReadings = new Map<string, number>();
let readings = 0;

async function readFolders(folders: string[]): Promise<void> {
  readings += 1;
  const reading = readings;
  const lists = await Promise.all(
    folders.map(async (folder): Promise<[string, FileTreeNode[]] | null> => {
      try {
        return [folder, await bridge.files.expandDir(folder)];
      } catch (failure) {
        rootLogger.error('A folder could not be read again:', folder, failure);
        return null;
      }
    }),
  );
  const current = lists
    .filter((list) => list !== null)
    .filter(([folder]) => reading > (shownReadings.get(folder) ?? 0));
  for (const [folder] of current) shownReadings.set(folder, reading);
  useExplorerStore.setState(({ data }) => ({ data: withChildren(data, current) }));
}

const due = new Set<string>();
let nextReading: Promise<void> | null = null;

/** Reads folders again. Those asked for in one go are read together and shown at once. */
export function refreshFolders(...folders: string[]): Promise<void> {
  for (const folder of folders) due.add(folder);
  nextReading ??= Promise.resolve().then(() => {
    const wanted = [...due];
    due.clear();
    nextReading = null;
    return readFolders(wanted);
  });
  return nextReading;
}

const BURST_MS = 20;
let gone: string[] = [];
let isAskedFor = false;

/** Takes away what was deleted, all of a burst at once: others delete thousands of files in one go. */
export function removeEntry(path: string): void {
  const { naming } = useExplorerStore.getState();
  // The old name of a file that is being renamed: its row stays until the new one takes its place.
  if (naming?.isSubmitting && !naming.creates && isInside(naming.path, path)) return;
  if (gone.length === 0) setTimeout(removeGone, BURST_MS);
  gone.push(path);
  // What moves is deleted too, and the keys go along with it.
  isAskedFor ||= useExplorerStore.getState().isDeleting;
}

function removeGone(): void {
  const paths = gone;
  gone = [];
  const folders = [...new Set(paths.map(parentFolder))];
  // A reading under way may have seen them still, so only later ones count.
  for (const folder of folders) shownReadings.set(folder, readings);
  const { data: before, focused } = useExplorerStore.getState();
  const data = withoutEntries(before, paths);
  const next = isAskedFor && focused ? remainingNear(before, data, focused) : focused;
  isAskedFor = false;
  useExplorerStore.setState({
    data,
    ...(next !== focused && { focused: next, selected: next ? [next] : [], scrollTo: next }),
  });
  void refreshFolders(...folders.filter((folder) => data.folders.has(folder)));
  void refresh(cacheKeys.panelTabs(), cacheKeys.appState());
}

/** Shows what the core answered for the project, and has all open folders follow. */
export function showTree(root: FileTreeNode): void {
  const { root: shown, expanded } = useExplorerStore.getState();
  if (shown?.path === root.path) {
    void refreshFolders(root.path, ...expanded);
    return;
  }
  startExplorer(root);
  useExplorerStore.setState(({ data }) => ({
    data: withChildren(data, [[root.path, root.children ?? []]]),
  }));
}

const loading = new Map<string, Promise<void>>();

/** Reads a folder for the first time. */
async function loadFolder(folder: string): Promise<void> {
  if (useExplorerStore.getState().data.folders.has(folder)) return;
  const running = loading.get(folder) ?? refreshFolders(folder).finally(() => loading.delete(folder));
  loading.set(folder, running);
  await running;
}

/** Opens folders from the top down, when their entries are there. */
export async function openFolder(...folders: string[]): Promise<void> {
  await Promise.all(folders.map(loadFolder));
  useExplorerStore.setState(({ expanded, root }) => ({
    expanded: [...new Set([...expanded, ...folders.filter((folder) => folder !== root?.path)])],
    ...(root && folders.includes(root.path) && { isRootOpen: true }),
  }));
}

export function closeFolder(folder: string): void {
  useExplorerStore.setState(({ expanded }) => ({ expanded: expanded.filter((path) => path !== folder) }));
}

export async function toggleFolder(folder: string): Promise<void> {
  if (loading.has(folder)) return;
  if (useExplorerStore.getState().expanded.includes(folder)) closeFolder(folder);
  else await openFolder(folder);
}

/** Opens everything that lies between the project and a path. */
export async function openFoldersAbove(path: string): Promise<void> {
  const { root } = useExplorerStore.getState();
  if (root) await openFolder(root.path, ...foldersAbove(root.path, path));
}

/** They hold very many files that nobody looks through; each still opens by itself. */
const STAYS_CLOSED = /[\\/](?:node_modules|\.git)(?=[\\/]|$)/;

export async function expandAll(folder: string): Promise<void> {
  useExplorerStore.setState({ isExpandingAll: true });
  try {
    const isWanted = (path: string) => !STAYS_CLOSED.test(path.slice(folder.length));
    const children = await bridge.files.expandDir(folder);
    // Folder by folder, so that the core doesn't read the large ones that stay closed here.
    const inner = children.filter(({ type, path }) => type === 'folder' && isWanted(path));
    const below = await Promise.all(inner.map(({ path }) => bridge.files.expandDirAll(path)));
    const lists = [
      [folder, children] as const,
      ...below.flatMap((levels) => Object.entries(levels)).filter(([path]) => isWanted(path)),
    ];
    useExplorerStore.setState(({ data, expanded, root }) => {
      const opened = lists.map(([path]) => path).filter((path) => path !== root?.path);
      return { data: withChildren(data, lists), expanded: [...new Set([...expanded, ...opened])] };
    });
  } finally {
    useExplorerStore.setState({ isExpandingAll: false });
  }
}

/** Closes the open folders below a folder, and the folder itself unless told otherwise. */
export function collapseAll(folder: string, { includeSelf = true } = {}): void {
  useExplorerStore.setState(({ expanded }) => ({
    expanded: expanded.filter((path) => !isInside(folder, path) || (path === folder && !includeSelf)),
  }));
}
