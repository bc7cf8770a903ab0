import { type EnvLoadResult, type EnvTreesToSave, envChannels } from '@pelmor/contract';
import { DEFAULT_PROFILE } from '@pelmor/engine';
import {
  getNestedEnvDirsCached,
  hasProfile,
  listProfiles,
  loadEnvironmentData,
  pathInside,
  profileFileNames,
  readEnvYamlTree,
  readNestedEnvSources,
  readYamlTrees,
  realTarget,
  saveEnvEdits,
  saveYamlTrees,
} from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { registerChannels } from '../ipc/registerChannels';
import { appLogger } from '../log/appLogger';
import { heldChoice, projectOf } from '../windows/projectOf';
import { getAppState } from '../windows/windowManager';
import { addEnvironments } from './addEnvironments';
import { addProfile, changeProfileName, removeProfile } from './changeProfile';
import { extendEnvironment } from './extendEnvironment';
import { followRenamedEnvironments } from './followRenamedEnvironments';
import { keepOutOfGit } from './keepOutOfGit';
import { replaceVariables, requestEnvironment } from './replaceVariables';
import { type WindowProject, windowProject } from './windowProject';

export function registerEnvironmentHandlers(): void {
  registerChannels(envChannels, {
    'env:load': async (event) => loadEnvironments(windowProject(event)),
    'env:setActive': async (event, key) => {
      const project = windowProject(event);
      if (!project) return;
      Object.assign(project.state, heldChoice(project.root, project.state), { activeEnv: key });
      await project.save();
    },
    'env:setActiveProfile': async (event, profile) => {
      const project = windowProject(event);
      if (!project) return;
      if (profile && profile !== DEFAULT_PROFILE) {
        project.state.activeProfile = profile;
        project.state.isPrivateProfile = !hasProfile(project.root, profile);
      } else delete project.state.activeProfile;
      await project.save();
    },
    'env:getProfiles': async (event) => {
      const project = windowProject(event);
      return project ? listProfiles(project.root) : [DEFAULT_PROFILE];
    },
    'env:getProfileFiles': async (event) => {
      const project = windowProject(event);
      return project ? profileFiles(project.root) : {};
    },
    'env:getYamlTrees': async (event, options) => {
      const project = windowProject(event);
      return project ? readYamlTrees(project.root, options?.profile) : { public: {}, private: {} };
    },
    'env:saveYamlTrees': async (event, trees) => {
      try {
        const folder = folderToSaveIn(event, trees);
        if (!folder) return;
        await saveYamlTrees(folder, trees.profile, trees.publicTree, trees.privateTree);
        await keepOutOfGit(folder);
      } catch (failure) {
        appLogger.error('filesystem', 'Failed to save environment YAML files:', {}, failure);
        throw failure;
      }
    },
    'env:saveEdits': async (event, request) => {
      const folder = folderToSaveIn(event, request);
      if (!folder) throw new Error('Environments need a project.');
      const edits = { ...request, projectPath: folder };
      const conflicts = await saveEnvEdits(edits);
      if (conflicts.length === 0) await followRenamedEnvironments(edits);
      await keepOutOfGit(folder);
      return { conflicts };
    },
    'env:merge': async (event, additions) => {
      const project = windowProject(event);
      if (!project) throw new Error('Environments need a project.');
      return addEnvironments(project, additions);
    },
    'env:getNestedEnvSources': async (event) => {
      const project = windowProject(event);
      return project ? readNestedEnvSources(project.root, await getNestedEnvDirsCached(project.root)) : [];
    },
    'env:createProfile': async (event, name) => {
      const project = windowProject(event);
      if (project && (await addProfile(project.root, name))) await keepOutOfGit(project.root);
    },
    'env:deleteProfile': async (event, name) => {
      const project = windowProject(event);
      if (project) await removeProfile(project.root, name);
    },
    'env:renameProfile': async (event, { oldName, newName }) => {
      const project = windowProject(event);
      if (project) await changeProfileName(project.root, oldName, newName);
    },
    'env:extend-env-files': async (event, extension) => {
      const project = windowProject(event);
      if (!project) return [];
      const result = await extendEnvironment(project.root, project.choice, extension);
      if (result.success) await keepOutOfGit(project.root);
      return [result];
    },
    'env:replaceVariables': async (event, text, documentPath, isJson) => {
      const project = windowProject(event);
      return project ? replaceVariables(text, project.root, documentPath, event, isJson) : text;
    },
    'env:forRequest': async (event, documentPath) => {
      const project = windowProject(event);
      return project ? (await requestEnvironment(project.root, documentPath, event)).variables : {};
    },
    'env:getKeys': async (event, documentPath) => {
      const project = windowProject(event);
      if (!project) return [];
      const { variables } = await requestEnvironment(project.root, documentPath, event);
      return Object.keys(variables);
    },
  });
}

async function loadEnvironments(project: WindowProject | undefined): Promise<EnvLoadResult> {
  if (!project) return { activeEnv: null, activeProfile: null, data: {}, order: [], displayNames: {} };
  const { activeEnv, activeProfile } = project.choice;
  const loaded = await loadEnvironmentData(project.root, activeProfile, activeEnv);
  const lostEnv = activeEnv && !loaded.data.has(activeEnv) ? activeEnv : undefined;
  return {
    activeEnv: (!lostEnv && activeEnv) || null,
    ...(lostEnv && { lostEnv }),
    activeProfile: activeProfile ?? null,
    data: Object.fromEntries(loaded.data),
    order: [...loaded.data.keys()],
    displayNames: Object.fromEntries(loaded.displayNames),
    ...(loaded.profileFile && { profileFile: loaded.profileFile }),
    ...(loaded.sourcePaths && { sourcePaths: Object.fromEntries(loaded.sourcePaths) }),
    ...(loaded.sourceProfiles && { sourceProfiles: Object.fromEntries(loaded.sourceProfiles) }),
    ...(loaded.problems.length > 0 && { problems: loaded.problems }),
  };
}

async function profileFiles(root: string): Promise<Record<string, string>> {
  const profiles = await listProfiles(root);
  const entries = profiles.map(async (profile) => {
    const { usedPath } = await readEnvYamlTree(root, profileFileNames(profile).publicFile);
    return [profile, usedPath] as const;
  });
  return Object.fromEntries(await Promise.all(entries));
}

function folderToSaveIn(
  event: IpcEvent,
  { projectPath }: Pick<EnvTreesToSave, 'projectPath'>,
): string | undefined {
  if (!projectPath) return projectOf(event) ?? undefined;
  // Also of a project that the window has just left: its pending save comes after the change.
  const isInside = (project: string) =>
    pathInside(realTarget(project), realTarget(projectPath)) !== undefined;
  if (Object.keys(getAppState(event).directories).some(isInside)) return projectPath;
  throw new Error(`${projectPath} isn't a project of this window, so its environments were not saved.`);
}
