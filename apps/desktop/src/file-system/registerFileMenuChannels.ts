/*
 * Builds the context menus of the project tree and handles the channels that go with them. A
 * request becomes a list of items from shared parts, with a different selection for folders and
 * files, and is then shown at the requested position. Many items only send the page a message with
 * the path, and the page takes it from there; revealing, deleting and duplicating start here
 * directly.
 */
import { existsSync } from 'node:fs';
import { parse } from 'node:path';
import { type FileContextMenuRequest, type FileContextTarget, fileMenuChannels } from '@pelmor/contract';
import type { IpcEvent, MenuItem } from '@pelmor/shell';
import { acceleratorOf } from '@pelmor/shell/accelerators';
import { inheritedConfigOf } from '../disk/readFiles';
import { copyFileUnique } from '../disk/uniqueNames';
import { registerChannels } from '../ipc/registerChannels';
import { messageOf } from '../log/appLogger';
import { shell } from '../shell';
import { askAbout, askerOf } from '../windows/askAbout';
import { projectOf } from '../windows/projectOf';
import { bulkDeleteItems, deleteItem } from './deleteItems';
import { clearFileTreeCache } from './fileTree';
import { setFocusedTreeItem } from './focusedTreeItem';

const separator: MenuItem = { type: 'separator' };

/** The file manager's name, and the key that the window takes for it. */
export function revealInFolderLabel(): { label: string; accelerator: string } {
  const { platform } = shell.app;
  const accelerator = acceleratorOf('ForceReload', platform === 'darwin');
  if (platform === 'darwin') return { label: 'Reveal in Finder', accelerator };
  return {
    label: platform === 'win32' ? 'Reveal in File Explorer' : 'Reveal Containing Folder',
    accelerator,
  };
}

/**
 * A menu request carries more than a target, such as its position and plugin items. Only these
 * three fields are passed on.
 */
const targetOf = ({ path, type, name }: FileContextTarget): FileContextTarget => ({ path, type, name });

function itemsFor(event: IpcEvent, request: FileContextMenuRequest) {
  const { page } = event;
  const { path } = request;
  // Makes an item that changes nothing itself: a click sends the path to the page on the given
  // channel.
  const asking = (label: string, channel: string): MenuItem => ({
    label,
    action: () => page.send(channel, { path }),
  });
  return {
    asking,
    reveal: {
      ...revealInFolderLabel(),
      displayOnly: true,
      action: () => shell.system.showItemInFolder(path),
    } satisfies MenuItem,
    remove: {
      label: 'Delete',
      accelerator: acceleratorOf('DeleteFile', shell.app.platform === 'darwin'),
      displayOnly: true,
      // Menu actions are not awaited, so the deletion runs on after the click returns.
      action: () => void deleteItem(event, targetOf(request)),
    } satisfies MenuItem,
    ofPlugins: (request.pluginItems ?? []).map(
      ({ id, label }): MenuItem => ({
        label,
        // The id tells the page which of the plugins' items was chosen, and the target what it was
        // chosen for.
        action: () => page.send('plugin:file-context-action', { id, target: targetOf(request) }),
      }),
    ),
  };
}

function folderMenu(event: IpcEvent, request: FileContextMenuRequest): MenuItem[] {
  const { asking, reveal, remove, ofPlugins } = itemsFor(event, request);
  // The page's own answer wins, even when it is false. Paths are compared only if it gave none.
  const isRoot = request.isProjectRoot ?? request.path === projectOf(event);
  // Looked up each time the menu is built, so the wording matches what is on disk at that moment.
  const verb = existsSync(inheritedConfigOf(request.path)) ? 'Edit' : 'Add';
  // The project's root offers closing in the place where other folders have Rename and Delete.
  return [
    asking('New Pelmor file...', 'file:create-pelm'),
    asking('New file...', 'file:create'),
    asking('New folder...', 'directory:create'),
    separator,
    asking(`${verb} Config Inheritance`, 'file:create-inherited-config'),
    reveal,
    separator,
    ...(isRoot
      ? [{ label: 'Close Project', action: () => event.page.send('directory:close-project') }]
      : [asking('Rename', 'file:rename'), remove]),
    ...(ofPlugins.length > 0 ? [separator, ...ofPlugins] : []),
  ];
}

function fileMenu(event: IpcEvent, request: FileContextMenuRequest): MenuItem[] {
  const { asking, reveal, remove, ofPlugins } = itemsFor(event, request);
  return [
    reveal,
    separator,
    asking('Rename', 'file:rename'),
    remove,
    { label: 'Duplicate', action: () => void duplicate(event, request.path) },
    ...(ofPlugins.length > 0 ? [separator, ...ofPlugins] : []),
  ];
}

async function duplicate(event: IpcEvent, path: string): Promise<void> {
  // The suffix goes before the extension: notes.pelm asks for "notes copy.pelm", and a file
  // without an extension just gets " copy" at its end.
  const { name, ext } = parse(path);
  try {
    const copy = await copyFileUnique(path, `${name} copy${ext}`);
    // Cleared before the page hears of the copy, so that a tree it then reads includes the new
    // file.
    clearFileTreeCache();
    event.page.send('file:duplicate', copy);
  } catch (failure) {
    // The menu doesn't wait for this function, so an error thrown from here would reach nobody. It
    // is shown in a dialog instead.
    await askAbout(askerOf(event), {
      type: 'error',
      buttons: ['OK'],
      title: 'Error',
      message: `Failed to duplicate file:\n${messageOf(failure)}`,
    });
  }
}

export function registerFileContextMenus(): void {
  const popup = ({ window }: IpcEvent, items: MenuItem[], position?: FileContextMenuRequest['position']) => {
    // The window can be missing or closed by the time the menu is ready, and then none is shown.
    if (window && !window.isDestroyed()) void shell.menus.popup(items, window, position);
  };
  // The bulk menu passes no position. A null target on the focus channel makes setFocusedTreeItem
  // forget the page's item.
  registerChannels(fileMenuChannels, {
    'show-file-context-menu': (event, request) =>
      popup(event, (request.type === 'folder' ? folderMenu : fileMenu)(event, request), request.position),
    'show-bulk-delete-menu': (event, targets) =>
      popup(event, [
        { label: `Delete ${targets.length} items`, action: () => void bulkDeleteItems(event, targets) },
      ]),
    'filetree:focus-state': ({ page }, target) => setFocusedTreeItem(page, target),
    'files:deleteItems': (event, targets) => bulkDeleteItems(event, targets),
    'files:revealInFinder': (_event, path) => shell.system.showItemInFolder(path),
  });
}
