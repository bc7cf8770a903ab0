import { referenceNames, replaceReferences } from '@pelmor/engine';
import { type EnvironmentChoice, getRequestEnvironment, readCaptured } from '@pelmor/engine/node';
import type { IpcEvent, ShellWindow } from '@pelmor/shell';
import { choiceOf } from '../windows/projectOf';
import { sendableEnvironment } from './sendableEnvironment';
import { variableProviders } from './variableProviders';

/** The variables that apply to a document in the window that asks. */
export const requestEnvironment = (root: string, documentPath?: string | null, event?: IpcEvent | null) =>
  getRequestEnvironment(root, documentPath, choiceOf(event, root));

/**
 * Reads the variables of a document once and gives the function that fills texts with them: for a request, which
 * has many. What came from a response or a plugin carries the marks of `keepLiteral`, so that a second pass leaves
 * it alone; whoever uses the finished text takes them out with `readLiteral`.
 */
export async function createVariableReplacer(
  window: ShellWindow | null,
  root: string,
  documentPath: string | null | undefined,
  choice: EnvironmentChoice,
  scriptVariables?: Record<string, unknown>,
): Promise<(text: string, isJson?: boolean) => Promise<string>> {
  const [{ variables: environment, problems }, captured] = await Promise.all([
    sendableEnvironment(window, root, documentPath, choice),
    readCaptured(root, choice),
  ]);
  // While the script runs, they aren't stored yet.
  const runtimeVariables = { ...captured, ...scriptVariables };
  return async (text, isJson) => {
    const [problem] = problems;
    if (problem && referenceNames(text).some(isEnvironmentName)) {
      // A public value may stand where the private one can't be read: the request would go to the wrong place.
      throw new Error(`${problem.message}. The active environment needs this file, so mend it first.`);
    }
    const filled = replaceReferences(text, { environment, runtimeVariables, scriptVariables }, isJson);
    // The values of the environment may refer to a provider, too.
    const context = { projectPath: root, activeEnv: choice.activeEnv || null, env: environment };
    const providerValues = await variableProviders.resolve(filled, context);
    return replaceReferences(filled, { providerValues }, isJson);
  };
}

const isEnvironmentName = (name: string) => !/^(process\.|\$)/.test(name);

export async function replaceVariables(
  text: string,
  root: string,
  documentPath?: string | null,
  event?: IpcEvent | null,
  isJson?: boolean,
): Promise<string> {
  if (!text.includes('{{')) return text;
  const replace = await createVariableReplacer(
    event?.window ?? null,
    root,
    documentPath,
    choiceOf(event, root),
  );
  return replace(text, isJson);
}
