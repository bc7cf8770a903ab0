/*
 * Keeps for each window which folder is active and the list of documents open in each folder,
 * stored as JSON. Readers go through `normalise`; writers pass `changeJson` a callback that turns
 * the stored value into the new one. The functions in `tabChanges` touch no file: they build a
 * change from a path, and `changeActiveTabs` applies it to the active folder's list. They return
 * new arrays and leave the ones they are given untouched.
 */
import { basename } from 'node:path';
import type { ActiveStateFile, ActiveStateTab } from '@pelmor/contract';
import { appLogger, messageOf } from '../log/appLogger';
import { changeJson, readJsonOrSetAside } from '../storage/jsonFile';
import { windowFiles } from '../windows/windowFiles';

/**
 * Nothing stored, or a record without `directories`, becomes an empty one, so that callers can
 * index it without a check.
 */
function normalise(stored: unknown): ActiveStateFile {
  const file = (stored ?? {}) as Partial<ActiveStateFile>;
  return { ...file, directories: file.directories ?? {} };
}

export const readActiveState = async (windowId: string): Promise<ActiveStateFile> =>
  normalise(await readJsonOrSetAside(windowFiles.activeState(windowId)));

/** The documents listed for the window's active folder. */
export const activeTabs = ({ activeDirectory = '', directories }: ActiveStateFile): ActiveStateTab[] =>
  directories[activeDirectory]?.tabs ?? [];

export async function setActiveFolder(windowId: string, folder: string | null): Promise<void> {
  await changeJson(
    windowFiles.activeState(windowId),
    (stored) => {
      // Without a folder the key is left out altogether, while the lists of the folders stay. A
      // folder that was shown before gets its old tabs back.
      const { activeDirectory: _, directories } = normalise(stored);
      if (!folder) return { directories };
      return {
        activeDirectory: folder,
        directories: { ...directories, [folder]: directories[folder] ?? { tabs: [] } },
      };
    },
    2,
  ).catch((failure) => appLogger.warn('state', 'An active folder could not be noted', messageOf(failure)));
}

/** Undefined leaves the list, and the file, as it is. */
type TabChange = (tabs: ActiveStateTab[] | undefined) => ActiveStateTab[] | undefined;

/** Changes the list of the window's active folder and gives it back; undefined when nothing changed. */
export async function changeActiveTabs(
  windowId: string,
  change: TabChange,
): Promise<ActiveStateTab[] | undefined> {
  const changed = await changeJson(
    windowFiles.activeState(windowId),
    (stored) => {
      const file = normalise(stored);
      // Without an active folder there is no list to change. A failed write rejects here, while
      // `setActiveFolder` only logs it.
      if (!file.activeDirectory) return undefined;
      const tabs = change(file.directories[file.activeDirectory]?.tabs);
      return tabs && { ...file, directories: { ...file.directories, [file.activeDirectory]: { tabs } } };
    },
    2,
  );
  return changed && activeTabs(changed);
}

const now = () => new Date().toISOString();
const holds = (tabs: ActiveStateTab[] | undefined, filePath: string): tabs is ActiveStateTab[] =>
  tabs?.some((tab) => tab.filePath === filePath) ?? false;

const activate = (tabs: ActiveStateTab[], filePath: string): ActiveStateTab[] =>
  tabs.map((tab) =>
    tab.filePath === filePath ? { ...tab, isActive: true, lastAccessed: now() } : { ...tab, isActive: false },
  );

/** What each channel does to the list. */
export const tabChanges = {
  add: (filePath: string): TabChange => {
    const fresh = {
      filePath,
      isActive: true,
      isDirty: false,
      displayName: basename(filePath),
      lastAccessed: now(),
    };
    // A path that is listed already keeps its entry, with its dirty mark, and is only activated;
    // `fresh` is added for a new one. `activate` also takes the mark from the others.
    return (tabs = []) => activate(holds(tabs, filePath) ? tabs : [...tabs, fresh], filePath);
  },
  activate:
    (filePath: string): TabChange =>
    (tabs) =>
      holds(tabs, filePath) ? activate(tabs, filePath) : undefined,
  close:
    (filePath: string): TabChange =>
    (tabs) => {
      if (!holds(tabs, filePath)) return undefined;
      const index = tabs.findIndex((tab) => tab.filePath === filePath);
      const rest = tabs.toSpliced(index, 1);
      // After the removal the neighbour on the right stands at the same index: closing b in a b* c
      // leaves a c, and index 1 is c. If the last tab was closed, the one before it is taken.
      const neighbour = rest[index] ?? rest[index - 1];
      if (!tabs[index]?.isActive || !neighbour) return rest;
      return rest.map((tab) => (tab === neighbour ? { ...tab, isActive: true } : tab));
    },
  closeAll: (): TabChange => (tabs) => tabs && [],
  closeToRight:
    (filePath: string): TabChange =>
    (tabs) =>
      holds(tabs, filePath)
        ? tabs.slice(0, tabs.findIndex((tab) => tab.filePath === filePath) + 1)
        : undefined,
  closeOthers:
    (filePath: string): TabChange =>
    (tabs) =>
      holds(tabs, filePath) ? tabs.filter((tab) => tab.filePath === filePath) : undefined,
  setDirty:
    (filePath: string, isDirty: boolean): TabChange =>
    (tabs) =>
      holds(tabs, filePath)
        ? tabs.map((tab) => (tab.filePath === filePath ? { ...tab, isDirty } : tab))
        : undefined,
};
