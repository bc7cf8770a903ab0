import { type EnvironmentChoice, getRequestEnvironment, type RequestEnvironment } from '@pelmor/engine/node';
import type { ShellWindow } from '@pelmor/shell';
import { appLogger } from '../log/appLogger';
import { allowFiles } from '../project/allowFiles';

const logged = new Set<string>();

function logOnce(reason: string): void {
  if (!logged.has(reason)) appLogger.warn('filesystem', reason);
  logged.add(reason);
}

/** The variables that a document's requests may send. */
export async function sendableEnvironment(
  window: ShellWindow | null,
  root: string,
  documentPath: string | null | undefined,
  choice: EnvironmentChoice,
): Promise<RequestEnvironment> {
  const environment = await getRequestEnvironment(root, documentPath, choice, logOnce);
  const { outsideFiles } = environment;
  if (!(await allowFiles(window, root, outsideFiles, 'environment')))
    throw new Error(
      `The active environment is linked to ${outsideFiles.join(' and ')}, outside the project, and using it was not allowed. Allow it, or choose another environment.`,
    );
  return environment;
}
