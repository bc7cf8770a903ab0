import { enqueue, messageOf, type PelmBlock, type RequestObject, type RequestScope } from '@pelmor/contract';
import { createNewRequestObject, describePluginFailure, severalRequests, valueToText } from '@pelmor/engine';
import type {
  PageRequest,
  PageRequestHandler,
  PageResponse,
  PageResponseHandler,
  SectionView,
} from '@pelmor/sdk/ui';
import { toast } from 'sonner';
import { emitPluginEvent } from '../../../plugins/pluginEvents';
import { requestLogger } from '../../log/Logger';
import { delivering } from '../pluginResponses';
import type { OfPlugin } from '../requestOrchestrator';
import { keepBody } from '../stores/responseBodies';
import { useResponseStore } from '../stores/responseStore';
import { focusEmptyAddress, requestsOf } from './addressFields';
import { NotARequestError, RequestProblem } from './errors';
import type { RequestRun } from './RequestRun';
import { completeSection, type RequestSection } from './readSections';
import { sendRequestHybrid } from './sendRequestHybrid';

/** How long a plugin that is still at work for a stopped run holds back the responses of others. */
const LATE_HANDLER_MS = 10_000;

/** The plugin whose response handler is under way; the handlers of other runs wait for it. */
let showing: string | undefined;

export interface PluginHandlers {
  requestHandlers: readonly OfPlugin<PageRequestHandler>[];
  responseHandlers: readonly OfPlugin<PageResponseHandler>[];
}

/** Has the plugins build a section's request, sends it, and has them show the response. */
export async function executeSection(
  run: RequestRun,
  section: RequestSection,
  { requestHandlers, responseHandlers }: PluginHandlers,
  beforeSend?: () => unknown,
  sectionPos?: number,
): Promise<PageResponse> {
  const { request, view, scope } = await buildRequest(run, section, requestHandlers, { sectionPos });
  run.signal.throwIfAborted();
  await beforeSend?.();
  emitPluginEvent('request:sent', { request });
  const response = await sendRequestHybrid(request, view, run, {
    scope,
    section: `${run.tabId} ${section.index}`,
    keepConnections: !run.isSingle,
  });
  // `openPelmorTab` names no tab, so the handlers of two runs must not overlap, nor one that goes on after Stop.
  const shown = enqueue('response handlers', () =>
    showResponse(run, section, view, response, responseHandlers),
  );
  await run.waitFor(() => showing, Promise.race([shown, run.stopped]));
  run.signal.throwIfAborted();
  emitPluginEvent('response:received', { response });
  return response;
}

export async function buildRequest(
  run: RequestRun,
  section: RequestSection,
  requestHandlers: readonly OfPlugin<PageRequestHandler>[],
  { sectionPos, change }: { sectionPos?: number; change?: (blocks: PelmBlock[]) => PelmBlock[] },
): Promise<{ request: RequestObject; view: SectionView; scope: RequestScope }> {
  const [whole, { scope, environment, runtimeVariables, missing }] = await Promise.all([
    completeSection(run, section),
    run.nextVariables(),
  ]);
  const json = change ? { ...whole, content: change(whole.content) } : whole;
  const view: SectionView = Object.assign(Object.create(run.editor, { storage: { value: run.storage } }), {
    schema: run.schema,
    getJSON: () => json,
    __scope: scope,
    __filePath: run.variablesFile,
    __cliEnv: environment,
    __cliVars: runtimeVariables,
    __cliProjectRoot: scope.projectFolder ?? undefined,
  });

  if (requestsOf(view).length > 1) throw new RequestProblem(severalRequests);
  let built: PageRequest = {};
  try {
    for (const { handler, extensionId } of requestHandlers)
      built = await run.waitFor(() => extensionId, handler({ ...built, __sectionPos: sectionPos }, view));
  } catch (failure) {
    requestLogger.error('Error in plugin request handler:', failure);
    throw failure;
  }
  if (!built?.url) {
    if (!built?.errorMessage) throw new NotARequestError();
    if (!change && run.mayMoveCursor()) focusEmptyAddress(view);
    throw new RequestProblem(built.errorMessage);
  }
  if (missing) throw new RequestProblem(missing);
  return { request: { ...createNewRequestObject(), ...built }, view, scope };
}

async function showResponse(
  run: RequestRun,
  { index, meta }: RequestSection,
  view: SectionView,
  response: PageResponse,
  handlers: readonly OfPlugin<PageResponseHandler>[],
): Promise<void> {
  run.signal.throwIfAborted();
  const { tabId, variablesFile: filePath } = run;
  const sectionIndex = run.currentIndex(index);
  const bytes = bytesOf(response);
  Object.assign(response, {
    __sectionIndex: sectionIndex,
    __sectionColorIndex: meta.sectionColorIndex,
    ...(meta.sectionLabel && { __sectionLabel: meta.sectionLabel }),
    ...(bytes && { bodyId: keepBody(tabId, bytes) }),
  });

  const before = useResponseStore.getState().responses[tabId];
  const givenUp = run.stopped.then(() => new Promise((resolve) => setTimeout(resolve, LATE_HANDLER_MS)));
  let problem: string | undefined;
  for (const { handler, extensionId } of handlers) {
    showing = extensionId;
    try {
      const recipient = { tabId, sectionIndex, meta, filePath, scope: view.__scope, signal: run.signal };
      await delivering(recipient, extensionId, async () => handler(response, view), givenUp);
    } catch (failure) {
      requestLogger.error('Error in plugin response handler:', failure);
      problem = extensionId
        ? describePluginFailure(extensionId, 'handling the response', failure)
        : messageOf(failure);
    }
    showing = undefined;
    run.signal.throwIfAborted();
  }
  const { responses, setError } = useResponseStore.getState();
  if (responses[tabId] !== before) {
    // Another plugin has shown the response, but what this one does with it is missing.
    if (problem) toast.error("A plugin couldn't handle the response", { id: problem, description: problem });
    return;
  }
  const error = problem
    ? `Failed to display response: ${problem}`
    : response.error || 'No plugin showed the response. Are all plugins loaded?';
  setError(tabId, error, { sectionIndex, ...meta });
}

/** The body as it came, or the one that a hook has put in its place. */
function bytesOf(response: PageResponse): Uint8Array | undefined {
  if (response.bodyBytes) return response.bodyBytes;
  const { body } = response;
  if (body === null || body === undefined) return undefined;
  return body instanceof Uint8Array ? body : new TextEncoder().encode(valueToText(body));
}
