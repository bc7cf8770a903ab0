import { basename } from 'node:path';
import type { EnvVariables, RequestScope, SecureRequestPayload, SecureRequestReply } from '@pelmor/contract';
import {
  chooseEnvironment,
  findUnresolvedVariables,
  formatUnresolvedVariablesMessage,
  noEnvironmentAdvice,
  replaceReferences,
  UnresolvedVariablesError,
} from '@pelmor/engine';
import {
  buildDispatcher,
  getRequestEnvironment,
  loadEnvironmentData,
  readCaptured,
  requestFileReader,
  sendSecureRequest,
} from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { createVariableReplacer } from '../environment/replaceVariables';
import { allowFiles } from '../project/allowFiles';
import { getUserSettings } from '../settings/userSettings';
import { failedReply } from './failedReply';
import { currentScope } from './requestScope';
import { startSession } from './sessions/startSession';

/** A longer message would stall the page while it is decoded. */
const LARGEST_BODY_IN_REPLY = 1024 * 1024;

const underWay = new Map<string, AbortController>();

export const cancelRequest = (runId: string): void => underWay.get(runId)?.abort();

/** The environments that have all of these variables, or how to make up for them. */
async function adviseEnvironment(
  names: string[],
  root: string,
  { activeProfile, activeEnv }: RequestScope,
): Promise<string | undefined> {
  if (names.length === 0) return undefined;
  const { data, displayNames } = await loadEnvironmentData(root, activeProfile);
  const holders = [...data].filter(([, variables]) => names.every((name) => (variables[name] ?? '') !== ''));
  const leadsToValue = (variables: EnvVariables) => (name: string) => {
    const value = replaceReferences(String(variables[name]), { environment: variables });
    // A plugin may fill what is left, if its name has a dot.
    return value !== '' && findUnresolvedVariables(value).every((rest) => rest.includes('.'));
  };
  const others = holders.filter(([, variables]) => names.every(leadsToValue(variables)));
  const [first] = [...others, ...holders];
  if (!first) return undefined;
  const labels = [first, ...others.slice(1, 3)].map(([key]) => `"${displayNames.get(key) ?? basename(key)}"`);
  // Imported requests name a secret by a variable of their own, which leads to the one that the user knows.
  const rows = names.map((name) => [name, String(first[1][name])] as const);
  const areLinks = rows.every(([, value]) => /^\{\{[^{}]+\}\}$/.test(value));
  const what = areLinks ? rows.map(([name, value]) => `\`${name}\` as \`${value}\``).join(', ') : 'them';
  if (others.length === 0 && !areLinks) return undefined;
  // Adding the link alone may send the active environment's own secret to another collection's server.
  const toFill =
    others.length === 0
      ? ` and give ${rows.map(([, value]) => `\`${value}\``).join(', ')} a value there`
      : '';
  const toAdd = activeEnv ? `, or add ${what} to the active one` : '';
  return `${chooseEnvironment} ${labels.join(' or ')}${toFill}${toAdd}.`;
}

/** What helps more than the usual advice, which is to add missing variables to the active environment. */
async function adviceFor(
  unresolved: string[],
  scope: RequestScope,
  root: string,
  documentPath?: string,
): Promise<string | undefined> {
  const captured = await readCaptured(root, scope);
  const name = unresolved.find((one) => Object.hasOwn(captured, one));
  if (name) return `Write the captured value as \`{{process.${name}}}\`.`;
  const skipped: string[] = [];
  await getRequestEnvironment(root, documentPath, scope, (reason) => skipped.push(reason));
  if (skipped.length > 0) return skipped.join(' ');
  const names = unresolved.filter((one) => !one.startsWith('process.'));
  return adviseEnvironment(names, root, scope);
}

async function advise(error: unknown, scope: RequestScope, documentPath?: string): Promise<unknown> {
  if (!(error instanceof UnresolvedVariablesError)) return error;
  const { projectFolder, activeEnv } = scope;
  const { unresolved } = error;
  const environment =
    (projectFolder && (await adviceFor(unresolved, scope, projectFolder, documentPath))) ||
    (activeEnv ? undefined : noEnvironmentAdvice);
  if (!environment) return error;
  return new UnresolvedVariablesError(
    unresolved,
    formatUnresolvedVariablesMessage(unresolved, { environment }),
  );
}

type NoteWait = <Value>(answered: Promise<Value>) => Promise<Value>;

/** Sends a request that a page has built, with the project and variables of its run, or else of its window. */
export async function sendSecure(
  payload: SecureRequestPayload,
  event: IpcEvent,
): Promise<SecureRequestReply> {
  let waitedMs = 0;
  const reply = await send(payload, event, async (answered) => {
    const start = performance.now();
    return answered.finally(() => {
      waitedMs += performance.now() - start;
    });
  });
  return { ...reply, waitedMs };
}

/** `noteWait` measures what may ask the user. */
async function send(
  { requestState, signalState, run }: SecureRequestPayload,
  event: IpcEvent,
  noteWait: NoteWait,
): Promise<SecureRequestReply> {
  if (signalState?.aborted) return { ok: false, status: 0, statusText: 'aborted', error: 'Request aborted' };
  const settings = getUserSettings();
  const scope = run?.scope ?? currentScope(event);
  const { follow_redirects, requestFilePath, scriptVariables } = requestState.metadata ?? {};
  const controller = new AbortController();
  if (run) underWay.set(run.id, controller);
  // Nobody is left to stop a request whose page was closed or loaded again.
  const listening = (['destroyed', 'finishedLoad'] as const).map((name) =>
    event.page.on(name, () => controller.abort()),
  );
  try {
    const root = scope.projectFolder ?? undefined;
    let replacer: ReturnType<typeof createVariableReplacer> | undefined;
    const result = await sendSecureRequest(requestState, {
      async replaceVar(text, isJson) {
        if (!root || !text.includes('{{')) return text;
        replacer ??= noteWait(
          createVariableReplacer(event.window, root, requestFilePath, scope, scriptVariables),
        );
        return (await replacer)(text, isJson);
      },
      readFile: requestFileReader(root, (file) => noteWait(allowFiles(event.window, root, [file]))),
      getDispatcher: (url) => buildDispatcher(settings, url),
      environment: JSON.stringify(scope),
      followRedirects: follow_redirects ?? settings.requests.follow_redirects,
      signal: controller.signal,
      keepConnections: run?.keepConnections,
      isQuiet: run?.isQuiet,
    });
    if (result.kind === 'handoff')
      return await startSession(result, {
        page: event.page,
        settings,
        projectFolder: root,
        section: run?.section,
      });
    const { kind: _, ...reply } = result;
    const { body } = reply;
    if (!run || !body || body.length <= LARGEST_BODY_IN_REPLY) return reply;
    return { ...reply, body: null, largeBody: { address: event.page.offerBytes(body), size: body.length } };
  } catch (error) {
    return failedReply(requestState, await advise(error, scope, requestFilePath));
  } finally {
    if (run) underWay.delete(run.id);
    for (const release of listening) release();
  }
}
