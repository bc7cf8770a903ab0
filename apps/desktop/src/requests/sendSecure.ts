/*
 * Runs one request through the engine and turns each outcome into a reply. A plain result is
 * returned without its `kind`, a handoff goes on to `startSession`, and an error becomes a failed
 * reply.
 */
import type { SecureRequestPayload, SecureRequestReply } from '@pelmor/contract';
import { buildDispatcher, requestFileReader, sendSecureRequest } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { createVariableReplacer } from '../environments/replaceVariables';
import { windowProject } from '../environments/windowProject';
import { getUserSettings } from '../settings/userSettings';
import { failedReply } from './failedReply';
import { startSession } from './startSession';

/** Sends a request that a page has built, with the settings, project and variables of its window. */
export async function sendSecure(
  { requestState, signalState }: SecureRequestPayload,
  event: IpcEvent,
): Promise<SecureRequestReply> {
  // Looked at once, before any work; nothing further down reads it again.
  if (signalState?.aborted) return { ok: false, status: 0, statusText: 'aborted', error: 'Request aborted' };
  const settings = getUserSettings();
  const { follow_redirects, requestFilePath, scriptVariables } = requestState.metadata ?? {};
  try {
    const root = windowProject(event)?.root;
    // Without a project there is nothing to fill placeholders from, so the text goes out as
    // written.
    const result = await sendSecureRequest(requestState, {
      replaceVar: root
        ? await createVariableReplacer(root, requestFilePath, event, scriptVariables)
        : (text) => text,
      readFile: requestFileReader(root),
      // Uses the settings taken at the start, even if they change while the request runs.
      getDispatcher: (url) => buildDispatcher(settings, url),
      followRedirects: follow_redirects ?? settings.requests?.follow_redirects ?? true,
    });
    // Without `await`, a rejection from `startSession` would get past the `catch` below.
    if (result.kind === 'handoff') return await startSession(result, settings, root);
    const { kind: _, ...reply } = result;
    return reply;
  } catch (error) {
    return failedReply(requestState, error);
  }
}
