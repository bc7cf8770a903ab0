/*
 * Runs the Python and Node scripts of a window through the engine. Both channels meet in
 * `runScript`, which takes one of two ways. A script that is part of a send uses the scope it was
 * given, and its changes are only returned; one that runs alone gets the captured variables of the
 * window's scope, and its changes are saved there.
 */
import {
  nodeScriptChannels,
  pythonScriptChannels,
  type ScriptRunRequest,
  type ScriptRunResult,
} from '@pelmor/contract';
import { executeScript, readCaptured, type ScriptLanguage } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { createVariableReplacer } from '../environment/replaceVariables';
import { registerChannels } from '../ipc/registerChannels';
import { appLogger, messageOf } from '../log/appLogger';
import { currentScope, saveRequestVariables } from '../request-engine/requestScope';

export function registerPythonScriptHandler(): void {
  registerChannels(pythonScriptChannels, {
    'script:executePython': (event, run) => runScript(event, 'python', run.pythonWrapper, run),
  });
}

export function registerNodeScriptHandler(): void {
  registerChannels(nodeScriptChannels, {
    'script:executeNode': (event, run) => runScript(event, 'javascript', run.nodeHostWrapper, run),
  });
}

async function runScript(
  event: IpcEvent,
  language: ScriptLanguage,
  wrapper: string | undefined,
  payload: ScriptRunRequest,
): Promise<ScriptRunResult> {
  const run = { language, wrapper: wrapper ?? '', payload };
  // Nothing is stored on this way: the sender finds the changed variables in the result.
  if (payload.partOfSend) {
    const { scope, documentPath } = payload.partOfSend;
    const folder = scope.projectFolder ?? undefined;
    return executeScript({
      ...run,
      folder,
      // Without a project, the sender fills nothing either.
      createReplacer: folder
        ? (set) => createVariableReplacer(event.window, folder, documentPath, scope, set)
        : undefined,
    });
  }

  // Taken now: by the time the script ends, the window may show another project or environment.
  const scope = currentScope(event);
  const { projectFolder } = scope;
  // Captured variables that can't be read count as none, so the script still runs.
  const captured = projectFolder
    ? await readCaptured(projectFolder, scope).catch(() => undefined)
    : undefined;
  // Values from the payload win over captured ones of the same name: captured `a` = 1 and given
  // `a` = 2 reach the script as 2.
  const result = await executeScript({
    ...run,
    payload: { ...payload, variables: { ...captured, ...payload.variables } },
    folder: projectFolder ?? undefined,
  });
  const changed = result.modifiedVariables ?? {};
  // The script has already run, so a failed save adds a warning and doesn't turn its result into
  // an error.
  try {
    if (Object.keys(changed).length > 0) await saveRequestVariables(scope, changed);
    return result;
  } catch (failure) {
    const warning = `The script's variables were not saved: ${messageOf(failure)}`;
    appLogger.warn('filesystem', warning);
    return { ...result, warning };
  }
}
