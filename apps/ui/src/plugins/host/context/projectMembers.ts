/*
 * Gives a plugin its access to project files, folders and environments. The `fs` members pass
 * their paths through `inProject`, which asks for the `filesystem` permission and confines the
 * path to the active project; the members that use `anywhereForOurs` do the same except for core
 * plugins. Members that change files take their bridge before the path check is awaited, so it is
 * the one in force at the moment of the call. The environment members work for core plugins alone.
 */
import { type Bridge, type EnvAddition, enqueue } from '@pelmor/contract';
import type { ProjectMembers } from '@pelmor/sdk/ui';
import { bridge, bridgeTo } from '../../../core/bridge';
import { cacheKeys } from '../../../core/cache/cacheKeys';
import { refresh } from '../../../core/cache/refresh';
import {
  invalidateEnvironmentQueries,
  setActiveEnvironment,
} from '../../../core/environment/environmentMutations';
import { fileName, isInside, parentFolder } from '../../../core/helpers/paths';
import { importCurlAsNewTab } from '../../../core/import/importCurlAsNewTab';
import { boundBridge } from '../../../core/project/boundBridge';
import { cachedProject } from '../../../core/project/useAppState';
import { fetchProjects } from '../../../core/project/useProjects';
import type { PluginScope } from './PluginScope';

/**
 * Folds null into undefined; `isLocked` depends on this, since it compares with undefined alone.
 */
const getActiveProject = async () => (await fetchProjects()).activeProject ?? undefined;

/** The absolute form of a path that stays in the active project. */
async function resolveInProject(path: string): Promise<string> {
  const project = cachedProject();
  if (!project) throw new Error('No active project');
  // With the project `/work/api`, `notes/a` is joined to `/work/api/notes/a`, while `/work/api/b`
  // and `C:\b` count as absolute and are not put behind the project. The check below needs the
  // joined form, because a relative path alone does not tell where it ends up.
  const isAbsolute = /^([\\/]|[a-z]:)/i.test(path);
  const joined = await bridge.utils.pathJoin(...(isAbsolute ? [path] : [project, path]));
  if (!isInside(project, joined)) throw new Error('Failed to resolve path');
  // Drops one trailing separator, as callers split the result into parent folder and name:
  // `/work/api/notes/` becomes `/work/api/notes`. The lookbehind leaves a lone `/` as it is.
  return joined.replace(/(?<=.)[\\/]$/, '');
}

const coreOf = (project?: string): Bridge => (project ? bridgeTo({ project }) : boundBridge());

const pathExists = (path: string) => bridge.files.getDirectoryExist(parentFolder(path), fileName(path));

/** Queued, since the core gives a second folder of the same name a number. */
const makeFolder = ({ files }: Bridge, path: string) =>
  enqueue('plugin folders', async () => {
    // Check and creation share one queued task, so two calls for the same new path cannot both
    // find it missing; the second one does nothing.
    if (!(await pathExists(path))) await files.createDirectory(parentFolder(path), fileName(path));
  });

const readText = async (path: string) => (await bridge.files.read(path)) ?? '';
const writeText = async ({ files }: Bridge, path: string, content = '') =>
  void (await files.write(path, content));

async function openFile(path: string, absolute = false): Promise<void> {
  const project = await getActiveProject();
  if (!project) throw new Error('No active project found');
  const absolutePath = absolute ? path : await bridge.utils.pathJoin(project, path);
  if (!absolutePath) throw new Error('Failed to compute absolute path');
  const { tabId } = await bridge.ipc.invoke('fileLink:open', absolutePath, fileName(path));
  // The tab was opened through the bridge, so the tab list and the content of that tab must both
  // be fetched anew for the interface to follow.
  await refresh(cacheKeys.panelTabs('main'), cacheKeys.tabContent('main', tabId));
}

export function projectMembers(scope: PluginScope): ProjectMembers {
  /** Throws a refused permission at once, so that no `catch` of the promise swallows it. */
  const inProject = (path: string) => {
    scope.require('filesystem');
    return resolveInProject(path);
  };
  // For a core plugin the path is returned untouched: no permission is asked, and a relative path
  // is not joined to the project.
  const anywhereForOurs = (path: string) => (scope.options.isCore ? path : inProject(path));
  // Other plugins still find the member, but calling it gives a rejected promise whatever the
  // arguments are.
  const onlyForOurs = <Member>(member: Member) =>
    scope.options.isCore
      ? member
      : () => Promise.reject(new Error("Only Pelmor's own plugins reach the environments."));
  const write = async (path: string, content?: string) =>
    writeText(boundBridge(), await inProject(path), content);

  return {
    project: {
      getActiveProject,
      getPath: getActiveProject,
      getPelmFiles: () => bridge.files.getPelmFiles(),
      createFile: async (path, content) => writeText(boundBridge(), await anywhereForOurs(path), content),
      async createFiles(files) {
        const core = boundBridge();
        // The write waits for all checks, so one path outside the project rejects the call before
        // any of the files is written.
        const checked = files.map(async ({ path, text }) => ({ path: await anywhereForOurs(path), text }));
        await core.files.writeMany(await Promise.all(checked));
      },
      createFolder: async (path) => makeFolder(boundBridge(), await anywhereForOurs(path)),
      // Unlike `createFolder`, this does not look for an existing folder first and leaves a name
      // already in use to the core.
      createNewFolder: async (parent, name) =>
        boundBridge().files.createDirectory(await anywhereForOurs(parent), name),
      async isLocked() {
        const project = await getActiveProject();
        return project !== undefined && bridge.project.getLocked(project);
      },
      openFile,
      importCurl: importCurlAsNewTab,
    },
    files: {
      read: async (path) => readText(await anywhereForOurs(path)),
      readInside: async (folders, path) => bridge.files.readInside(folders, await anywhereForOurs(path)),
    },
    environments: {
      load: onlyForOurs((project?: string) => (project ? bridgeTo({ project }) : bridge).env.load()),
      merge: onlyForOurs(async (additions: EnvAddition[], project?: string) => {
        const keys = await coreOf(project).env.merge(additions);
        // Has to follow the finished merge; queries fetched again any earlier could still return
        // the old environments.
        await invalidateEnvironmentQueries();
        return keys;
      }),
      setActive: onlyForOurs((key: string, project?: string) => setActiveEnvironment(key, coreOf(project))),
    },
    fs: {
      read: async (path) => readText(await inProject(path)),
      write,
      create: write,
      createDirectory: async (path) => makeFolder(boundBridge(), await inProject(path)),
      delete: async (path) => boundBridge().files.delete(await inProject(path)),
      async move(from, to) {
        const core = boundBridge();
        // Both paths are resolved before the folder is made, so a refused target leaves no new
        // folder behind.
        const source = await inProject(from);
        const folder = await inProject(parentFolder(to));
        await makeFolder(core, folder);
        const { success, error, conflicts } = await core.files.move([source], folder);
        if (!success) throw new Error(error || 'Move failed');
        // Conflicts are reported apart from `success`; without this check, a file held back by one
        // would look moved.
        if (conflicts.length > 0) throw new Error(`Move failed: "${fileName(source)}" already exists there.`);
      },
      // A path outside the project gives false, but a refused permission still rejects, because
      // `inProject` throws before there is a promise for this `catch`. `list` behaves the same
      // way, with an empty array in place of false.
      exists: async (path) =>
        inProject(path)
          .then(pathExists)
          .catch(() => false),
      async list(folder = '') {
        const path = await inProject(folder).catch(() => null);
        const entries = path ? await bridge.files.expandDir(path) : [];
        return entries.map(({ name, path, type }) => ({
          name,
          path,
          type: type === 'folder' ? 'directory' : 'file',
        }));
      },
    },
  };
}
