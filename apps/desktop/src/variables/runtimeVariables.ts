import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { RuntimeVariables } from '@pelmor/contract';
import {
  changeRuntimeVariables,
  GLOBAL_ENV_KEY,
  mergedSection,
  moveSections,
  pruneFlatSiblings,
  type RuntimeSections,
  readRuntimeVariables,
  sectionKeyOf,
} from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { ignoreCapturedValues } from '../git/ignoreMachineFiles';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { choiceOf, projectOf } from '../windows/projectOf';
import { windowManager } from '../windows/windowManager';

let lastLogged = '';

/** The environment that a call means, else that of the window that was focused last. */
export function getActiveEnvKey(event?: IpcEvent | null): string {
  try {
    const project = projectOf(event);
    const { activeEnv } = choiceOf(event);
    const result = activeEnv || GLOBAL_ENV_KEY;
    // Asked for all the time: a line for each call would push everything else out of the log.
    const line = JSON.stringify([project, result]);
    if (line !== lastLogged) {
      appLogger.debug('state', '[getActiveEnvKey]', { project, activeEnv, result });
    }
    lastLogged = line;
    return result;
  } catch (failure) {
    appLogger.warn('state', '[getActiveEnvKey] Error, falling back to GLOBAL_ENV_KEY:', messageOf(failure));
    return GLOBAL_ENV_KEY;
  }
}

/** Only inside a project that is there: one that was deleted must not come back, least of all by being read. */
const createOwnFolder = (project: string): Promise<void> =>
  mkdir(join(project, '.pelmor')).catch((failure: NodeJS.ErrnoException) => {
    if (failure.code !== 'EEXIST') throw failure;
  });

/** The last problem of each project. The file is read all the time, and each read would bring a toast. */
const reported = new Map<string, string>();

function reportOnce(folder: string, description: string): void {
  if (reported.get(folder) === description) return;
  reported.set(folder, description);
  appLogger.warn('filesystem', 'Error reading variables file:', description);
  windowEventBroadcaster.warn({ title: "Runtime variables can't be read", description });
}

export async function readSections(event?: IpcEvent | null): Promise<RuntimeSections> {
  const folder = projectOf(event);
  if (!folder) return {};
  // A read-only project is read without it.
  await createOwnFolder(folder).catch(() => {});
  const { sections, problem } = await readRuntimeVariables(folder);
  if (problem) reportOnce(folder, problem.message);
  else reported.delete(folder);
  return sections;
}

/** The section of an environment in the project and the profile that the call means. */
export const sectionFor = (event: IpcEvent | null | undefined, activeEnv?: string | null): string =>
  sectionKeyOf(projectOf(event) ?? '', { ...choiceOf(event), activeEnv });

export const readMergedForEnv = async (
  environment?: string | null,
  event?: IpcEvent | null,
): Promise<RuntimeVariables> => mergedSection(await readSections(event), sectionFor(event, environment));

type SectionChange = (variables: RuntimeVariables, sections: RuntimeSections) => RuntimeVariables | undefined;

export async function changeSection(
  event: IpcEvent | null | undefined,
  key: string,
  change: SectionChange,
): Promise<void> {
  const folder = projectOf(event);
  if (folder) await changeSectionOfProject(folder, key, change);
}

/** Changes one section and notifies the windows that show the project. */
async function changeSectionOfProject(folder: string, key: string, change: SectionChange): Promise<void> {
  await createOwnFolder(folder);
  await ignoreCapturedValues(folder);
  let names: string[] | undefined;
  const { keptCopy } = await changeRuntimeVariables(folder, key, (variables, sections) => {
    const changed = change(variables, sections);
    names = changed && Object.keys(changed);
    return changed;
  });
  if (!names) return;
  appLogger.debug('filesystem', '[writeScopedObject] Writing to file:', { folder, section: key, names });
  if (keptCopy) {
    appLogger.warn('filesystem', 'The runtime variables file could not be read; a copy was kept', {
      keptCopy,
    });
  }
  notifyPages(folder);
}

function notifyPages(folder: string): void {
  for (const { page } of windowManager.windowsShowing(folder)) page.send('files:tree:changed', null);
}

/** For environments that have another key now, or none: one that is made anew must not get the tokens of an earlier one. */
export async function moveCaptured(
  folder: string,
  keyAfter: (key: string) => string | undefined,
): Promise<void> {
  try {
    if (await moveSections(folder, keyAfter)) notifyPages(folder);
  } catch (failure) {
    windowEventBroadcaster.warn({
      title: "Captured variables couldn't follow the change of their environments",
      description: messageOf(failure),
    });
  }
}

const merging =
  (key: string, values: RuntimeVariables): SectionChange =>
  (variables, sections) => {
    pruneFlatSiblings(sections, key, Object.keys(values));
    return { ...variables, ...values };
  };

export const mergeIntoProject = (folder: string, key: string, values: RuntimeVariables): Promise<void> =>
  changeSectionOfProject(folder, key, merging(key, values));

export const mergeIntoSection = (
  event: IpcEvent | null | undefined,
  key: string,
  values: RuntimeVariables,
): Promise<void> => changeSection(event, key, merging(key, values));
