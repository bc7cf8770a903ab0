import type { EnvVariables } from '@pelmor/contract';
import { replaceReferences } from '@pelmor/engine';
import { getRequestEnvironment, mergedSection, readRuntimeVariables } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { getAppState } from '../windows/windowManager';
import { variableProviders } from './variableProviders';

/** The variables that apply to a document in the window that asks. */
export function requestEnvironment(
  root: string,
  documentPath?: string | null,
  event?: IpcEvent | null,
): Promise<EnvVariables> {
  return getRequestEnvironment(root, documentPath, getAppState(event).directories[root] ?? {});
}

/**
 * Reads the variables of a document once and gives the function that fills texts with them: for a request, which
 * has many. What came from a response or a plugin carries the marks of `keepLiteral`, so that a second pass leaves
 * it alone; whoever uses the finished text takes them out with `readLiteral`.
 */
export async function createVariableReplacer(
  root: string,
  documentPath?: string | null,
  event?: IpcEvent | null,
): Promise<(text: string) => Promise<string>> {
  const activeEnv = getAppState(event).directories[root]?.activeEnv || null;
  const [environment, { sections }] = await Promise.all([
    requestEnvironment(root, documentPath, event),
    readRuntimeVariables(root),
  ]);
  const runtimeVariables = mergedSection(sections, activeEnv);
  return async (text) => {
    const context = { projectPath: root, activeEnv, env: environment };
    const providerValues = await variableProviders.resolve(text, context);
    return replaceReferences(text, { environment, runtimeVariables, providerValues });
  };
}

export async function replaceVariables(
  text: string,
  root: string,
  documentPath?: string | null,
  event?: IpcEvent | null,
): Promise<string> {
  if (!text.includes('{{')) return text;
  const replace = await createVariableReplacer(root, documentPath, event);
  return replace(text);
}
