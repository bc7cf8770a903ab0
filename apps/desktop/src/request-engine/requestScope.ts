import type { RequestScope, RequestVariables } from '@pelmor/contract';
import { valueToText } from '@pelmor/engine';
import {
  GLOBAL_ENV_KEY,
  getRequestEnvironment,
  mergedSection,
  readRuntimeVariables,
} from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { windowProject } from '../environment/windowProject';
import { mergeIntoProject } from '../variables/runtimeVariables';

/** What the window has chosen at this moment. */
export function currentScope(event: IpcEvent): RequestScope {
  const project = windowProject(event);
  return {
    projectFolder: project?.root ?? null,
    activeEnv: project?.state.activeEnv || null,
    activeProfile: project?.state.activeProfile || null,
  };
}

export async function readRequestVariables(
  scope: RequestScope,
  documentPath?: string,
): Promise<RequestVariables> {
  const root = scope.projectFolder;
  if (!root) return { scope, environment: {}, runtimeVariables: {} };
  const [{ variables }, { sections }] = await Promise.all([
    getRequestEnvironment(root, documentPath, scope),
    readRuntimeVariables(root),
  ]);
  // An environment file may hold numbers and lists; hooks get texts, as in the command line.
  const environment = Object.fromEntries(
    Object.entries(variables).map(([name, value]) => [name, valueToText(value)]),
  );
  return { scope, environment, runtimeVariables: mergedSection(sections, scope.activeEnv) };
}

export async function saveRequestVariables(
  { projectFolder, activeEnv }: RequestScope,
  values: Record<string, unknown>,
): Promise<void> {
  if (!projectFolder) throw new Error('Runtime variables are kept in a project. Open a folder first.');
  await mergeIntoProject(projectFolder, activeEnv || GLOBAL_ENV_KEY, values);
}
