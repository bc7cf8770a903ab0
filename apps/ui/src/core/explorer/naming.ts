import { messageOf } from '@pelmor/contract';
import { toast } from 'sonner';
import { cachedPanelTabs } from '../cache/cachedTabs';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { type Place, rememberPlace } from '../focus/rememberPlace';
import { focusTabContent } from '../focus/useTabFocusStore';
import { isInside, parentFolder } from '../helpers/paths';
import { boundBridge } from '../project/boundBridge';
import { openFolder, openFoldersAbove, refreshFolders, removeEntry } from './folders';
import { openRow } from './openRow';
import { followPaths, type Naming, selectResult, useExplorerStore } from './useExplorerStore';
import { useFileRenameStore } from './useFileRenameStore';

function setNaming(naming: Naming | null): void {
  useExplorerStore.setState({ naming, ...(naming && { scrollTo: naming.path }) });
  useFileRenameStore.getState().setIsRenaming(naming !== null);
  // The tree didn't follow git meanwhile.
  if (!naming) void refresh(cacheKeys.fileTree());
}

export function clearNamingError(): void {
  useExplorerStore.setState(({ naming }) => ({ naming: naming && { ...naming, error: null } }));
}

/** Opens a folder and puts a row for something new at its end, with the field for its name. */
export async function startCreating(
  creates: NonNullable<Naming['creates']>,
  folder: string,
  place: Place,
): Promise<void> {
  await openFolder(folder);
  if (!place.isUnchanged()) return;
  const id = crypto.randomUUID();
  setNaming({ id, path: `temp-${id}`, folder, creates, error: null, isSubmitting: false });
}

export function startRenaming(path: string): void {
  if (!useExplorerStore.getState().data.entries.has(path)) return;
  setNaming({
    id: crypto.randomUUID(),
    path,
    folder: parentFolder(path),
    creates: null,
    error: null,
    isSubmitting: false,
  });
}

/** Shows a copy that was just made, with the field for its name. */
export async function startRenamingCopy(path: string, place: Place): Promise<void> {
  await refreshFolders(parentFolder(path));
  await openFoldersAbove(path);
  if (place.isUnchanged()) startRenaming(path);
}

const isTaken = (folder: string, name: string): boolean => {
  const { data } = useExplorerStore.getState();
  return (data.folders.get(folder) ?? []).some((path) => data.entries.get(path)?.name === name);
};

async function create(
  creates: NonNullable<Naming['creates']>,
  folder: string,
  name: string,
): Promise<string> {
  const { files } = boundBridge();
  if (creates === 'folder') {
    const created = await files.createDirectory(folder, name);
    if (!created) throw new Error('Directory creation failed');
    const separator = folder.includes('\\') ? '\\' : '/';
    return folder + separator + created;
  }
  const created = await (creates === 'document' ? files.createPelm : files.create)(folder, name);
  if (!created) throw new Error('File creation failed');
  return created.path;
}

/** Opened folders, chosen rows and the tabs of what lies below go on at the new place. */
async function rename(path: string, name: string): Promise<string> {
  const { success, data, error } = await boundBridge().state.renameFile(path, name);
  if (!success) throw new Error(error || 'Renaming failed');
  followPaths((known) => (isInside(path, known) ? data.path + known.slice(path.length) : known));
  void refresh(
    cacheKeys.panelTabs(),
    cacheKeys.tabContent(),
    cacheKeys.linkedBlock(),
    cacheKeys.fileExists(),
    cacheKeys.appState(),
  );
  return data.path;
}

/** Creates or renames. When that fails, the field stays with what was typed and says why, unless the user is leaving it. */
export async function submitName(text: string, { isLeaving = false } = {}): Promise<void> {
  const { naming, data, selected } = useExplorerStore.getState();
  // Leaving the field submits too, also when a key has just done it.
  if (!naming || naming.isSubmitting) return;
  const { id, path, folder, creates } = naming;
  const isUnchanged = creates ? !text.trim() : text === data.entries.get(path)?.name;
  if (isUnchanged || (isLeaving && naming.error)) return setNaming(null);
  const isOpen = () => useExplorerStore.getState().naming?.id === id;
  const fail = (error: string) => {
    const isOurs = isOpen();
    if (isOurs) setNaming(isLeaving ? null : { ...naming, error, isSubmitting: false });
    if (isLeaving || !isOurs) toast.error(`"${text}" was not used as the name`, { description: error });
  };
  const place = rememberPlace();
  if (isTaken(folder, creates === 'document' ? `${text}.pelm` : text)) return fail('Name already exists');

  setNaming({ ...naming, error: null, isSubmitting: true });
  /** Gives back the tab of a new file. */
  const submit = async () => {
    try {
      const named = creates ? await create(creates, folder, text) : await rename(path, text);
      const isExpanded = useExplorerStore.getState().expanded.includes(named);
      await refreshFolders(folder, ...(isExpanded ? [named] : []));
      // By now the user may be naming something else, or have gone to other files.
      const isSelected = selectResult([named], selected);
      const isLast = isOpen();
      if (isLast) setNaming(null);
      if (!creates && named !== path) removeEntry(path);
      if (!creates || creates === 'folder') return;
      void refresh(cacheKeys.env());
      if (!isSelected || !isLast) return;
      await openRow(named, { place, takesFocus: false });
      return cachedPanelTabs('main').tabs.find(({ source }) => source === named)?.id;
    } catch (failure) {
      void refreshFolders(folder);
      const what = creates === 'folder' ? 'creating directory' : creates ? 'creating file' : 'renaming file';
      fail(messageOf(failure) || `Error ${what}`);
    }
  };
  const submitted = submit();
  // What is typed behind the name of a new file is its text.
  if (creates && creates !== 'folder' && !isLeaving) focusTabContent(submitted);
  await submitted;
}
