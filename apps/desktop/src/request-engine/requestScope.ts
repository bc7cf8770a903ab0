import type { RequestScope, RequestVariables } from '@pelmor/contract';
import { valueToText } from '@pelmor/engine';
import { readCaptured, sectionKeyOf } from '@pelmor/engine/node';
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

export async function readRequestVariables(
  window: ShellWindow | null,
  scope: RequestScope,
  documentPath?: string,
): Promise<RequestVariables> {
  const root = scope.projectFolder;
  if (!root) return { scope, environment: {}, runtimeVariables: {} };
  const [{ variables, missing }, runtimeVariables] = await Promise.all([
    sendableEnvironment(window, root, documentPath, scope),
    readCaptured(root, scope),
  ]);
  // An environment file may hold numbers and lists; hooks get texts, as in the command line.
  const environment = Object.fromEntries(
    Object.entries(variables).map(([name, value]) => [name, valueToText(value)]),
  );
  return { scope, environment, runtimeVariables, missing };
}

export async function saveRequestVariables(
  scope: RequestScope,
  values: Record<string, unknown>,
): Promise<void> {
  const root = scope.projectFolder;
  if (!root) throw new Error('Runtime variables are kept in a project. Open a folder first.');
  await mergeIntoProject(root, sectionKeyOf(root, scope), values);
}
