import type { RequestScope, RequestVariables } from '@pelmor/contract';
import { valueToText } from '@pelmor/engine';
import { GLOBAL_ENV_KEY, mergedSection, readRuntimeVariables } from '@pelmor/engine/node';
import type { IpcEvent, ShellWindow } from '@pelmor/shell';
import { sendableEnvironment } from '../environment/sendableEnvironment';
import { windowProject } from '../environment/windowProject';
import { mergeIntoProject } from '../variables/runtimeVariables';

/** What the call means: the window's choice, unless it says otherwise. */
export function currentScope(event: IpcEvent): RequestScope {
  const project = windowProject(event);
  return {
    projectFolder: project?.root ?? null,
    activeEnv: project?.choice.activeEnv || null,
    activeProfile: project?.choice.activeProfile || null,
  };
}

/** What requests have captured. */
export async function readCaptured({ projectFolder, activeEnv }: RequestScope) {
  if (!projectFolder) return {};
  const { sections } = await readRuntimeVariables(projectFolder);
  return mergedSection(sections, activeEnv);
}

export async function readRequestVariables(
  window: ShellWindow | null,
  scope: RequestScope,
  documentPath?: string,
): Promise<RequestVariables> {
  const root = scope.projectFolder;
  if (!root) return { scope, environment: {}, runtimeVariables: {} };
  const [{ variables }, runtimeVariables] = await Promise.all([
    sendableEnvironment(window, root, documentPath, scope),
    readCaptured(scope),
  ]);
  // An environment file may hold numbers and lists; hooks get texts, as in the command line.
  const environment = Object.fromEntries(
    Object.entries(variables).map(([name, value]) => [name, valueToText(value)]),
  );
  return { scope, environment, runtimeVariables };
}

export async function saveRequestVariables(
  { projectFolder, activeEnv }: RequestScope,
  values: Record<string, unknown>,
): Promise<void> {
  if (!projectFolder) throw new Error('Runtime variables are kept in a project. Open a folder first.');
  await mergeIntoProject(projectFolder, activeEnv || GLOBAL_ENV_KEY, values);
}
