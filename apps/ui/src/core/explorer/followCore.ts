/*
 * Connects events from the core with the explorer's store, the plugins and the open tabs. Created
 * and deleted entries change the tree first and are then announced to plugins, while menu events
 * start naming, copying or opening a file. Handlers that wait for something are wrapped in
 * `logged`, so a failure ends in the log. `followCore` registers them all and keeps no state of
 * its own; what must last between events lives in the explorer store.
 */
import type { FileContextTarget, FileWatchEvent } from '@pelmor/contract';
import { emitPluginEvent } from '../../plugins/pluginEvents';
import { getContextMenuItems } from '../../plugins/usePluginStore';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { followFile } from '../drafts/followFiles';
import { allTabs } from '../drafts/tabDrafts';
import { onCoreEvent } from '../events/relayCoreEvents';
import { type Place, placeOfMenu } from '../focus/rememberPlace';
import { fileName } from '../helpers/paths';
import { rootLogger } from '../log/Logger';
import { boundBridge } from '../project/boundBridge';
import { openFileInMainTab } from '../tabs/openFileInMainTab';
import { closeFolder, refreshFolders, removeEntry } from './folders';
import { startCreating, startRenaming, startRenamingCopy } from './naming';
import { nearestLoadedFolder } from './treeData';
import { useExplorerStore } from './useExplorerStore';

type Entry = Pick<FileWatchEvent, 'path' | 'type'> & { name?: string };

/**
 * A name is optional: without one, the last part of the path serves. Every type other than
 * 'folder' is announced as a file.
 */
const notifyPlugins = (what: 'created' | 'deleted', { path, type, name = fileName(path) }: Entry): void => {
  const isFolder = type === 'folder';
  emitPluginEvent(isFolder ? `directory:${what}` : `file:${what}`, {
    filePath: path,
    name,
    type: isFolder ? 'directory' : 'file',
  });
};

function showNew(entry: FileWatchEvent): void {
  // The project's own folder is back.
  if (entry.path === entry.project) void refresh(cacheKeys.fileTree(), cacheKeys.projects());
  // With only `/p` loaded, a new `/p/new/deep/new.txt` has `/p` read again. Null means that no
  // loaded list would show the entry, so nothing is read, but plugins still hear of it.
  const folder = nearestLoadedFolder(useExplorerStore.getState().data, entry.path);
  if (folder) void refreshFolders(folder);
  notifyPlugins('created', entry);
}

function removeDeleted(entry: FileWatchEvent | FileContextTarget): void {
  const { data, root } = useExplorerStore.getState();
  // The type that the tree knows wins; the one in the event serves for entries that were never
  // loaded. It is looked up before `removeEntry`, which takes the entry out of the tree.
  const type = data.entries.get(entry.path)?.type ?? entry.type;
  if (entry.path === root?.path) void refresh(cacheKeys.fileTree());
  removeEntry(entry.path);
  notifyPlugins('deleted', { ...entry, type });
}

async function openInheritedConfig(folder: string, place: Place): Promise<void> {
  const { path } = await boundBridge().files.createInheritedConfig(folder);
  if (!path) return;
  // The folder is read before the file opens, so that the new row can be there by then.
  await refreshFolders(folder);
  await openFileInMainTab(path, { place });
}

/** Documents whose links were led to a new place. What is typed into them is asked about, never replaced. */
async function showUpdatedReferences(paths: string[]): Promise<void> {
  // Tabs are followed one after another, and the caches are refreshed only after the last. If one
  // fails, the refresh is skipped and the failure goes to the log.
  for (const tab of await allTabs()) if (tab.source && paths.includes(tab.source)) await followFile(tab);
  await refresh(
    cacheKeys.linkedBlock(),
    cacheKeys.fileExists(),
    cacheKeys.tabContent(),
    cacheKeys.panelTabs(),
  );
}

async function runPluginAction(id: string, target: FileContextTarget): Promise<void> {
  // The items are looked up again when the action arrives; if none has this id any more, nothing
  // happens.
  await getContextMenuItems('file', target)
    .find((item) => item.id === id)
    ?.action(target);
}

/**
 * Turns an async function into a handler that returns nothing, with its argument types kept.
 * Without the catch, a failure would be an unhandled rejection, as no caller waits for the
 * promise.
 */
const logged =
  <Args extends unknown[]>(what: string, act: (...args: Args) => Promise<void>) =>
  (...args: Args): void => {
    act(...args).catch((failure) => rootLogger.error(what, failure));
  };

/** The explorer's answers to the core's menus and to what other programs change, also while it doesn't show. */
export function followCore(): void {
  const create = logged('A new entry could not be started', startCreating);
  onCoreEvent('file:new', showNew);
  onCoreEvent('file:delete', removeDeleted);
  onCoreEvent('directory:delete', (target) => {
    removeDeleted(target);
    // Others delete folders only to bring them back: a move, or a change of branch.
    closeFolder(target.path);
  });
  // While this is set, `removeEntry` marks its burst as asked for, and the keyboard focus then
  // moves to a neighbouring row. The mark is made as each path comes in, so the end event may
  // arrive before the burst is taken away.
  onCoreEvent('file:delete-start', () => useExplorerStore.setState({ isDeleting: true }));
  for (const end of ['file:delete-complete', 'file:bulk-delete-complete'] as const) {
    onCoreEvent(end, () => useExplorerStore.setState({ isDeleting: false }));
  }
  // `placeOfMenu` is called as the event arrives, before anything is awaited. `startCreating`
  // compares against it once the folder is open, and gives up if the user has moved on.
  onCoreEvent('file:create', ({ path }) => create('file', path, placeOfMenu()));
  onCoreEvent('file:create-pelm', ({ path }) => create('document', path, placeOfMenu()));
  onCoreEvent('directory:create', ({ path }) => create('folder', path, placeOfMenu()));
  onCoreEvent('file:rename', ({ path }) => startRenaming(path));
  onCoreEvent(
    'file:duplicate',
    logged('The copy could not be shown', ({ path }) => startRenamingCopy(path, placeOfMenu())),
  );
  onCoreEvent(
    'file:create-inherited-config',
    logged('The inherited configuration could not be opened', ({ path }) =>
      openInheritedConfig(path, placeOfMenu()),
    ),
  );
  bridge.files.onPluginFileContextAction(({ id, target }) => {
    logged('A plugin action failed', runPluginAction)(id, target);
  });
  bridge.files.onReferencesUpdated(logged('Updated documents could not be shown', showUpdatedReferences));
}
