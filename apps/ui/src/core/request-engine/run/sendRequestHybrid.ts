import {
  messageOf,
  type RequestObject,
  type RequestScope,
  type RequestState,
  type SecureRequestReply,
} from '@pelmor/contract';
import {
  childrenOf,
  collectRuntimeVariableRows,
  runRequestPipeline,
  toPipelineRequest,
} from '@pelmor/engine';
import type { PageResponse, SectionView } from '@pelmor/sdk/ui';
import { toast } from 'sonner';
import { bridge } from '../../bridge';
import { invalidateRuntimeVariables } from '../../environment/hooks';
import { hookRegistry } from '../pipeline';
import { captureValues } from './captureValues';
import type { RequestRun } from './RequestRun';

interface RequestOrigin {
  scope: RequestScope;
  /** Tells a request that is sent twice from two requests to one address. */
  section?: string;
  keepConnections?: boolean;
}

/** Sends a built request through the plugins' hooks and the core, and keeps the values that it captures. */
export async function sendRequestHybrid(
  request: RequestObject,
  section: SectionView,
  run: RequestRun,
  origin: RequestOrigin,
  isQuiet = false,
): Promise<PageResponse> {
  const { signal, variablesFile } = run;
  const variables = section.__cliVars ?? {};
  const saveChanges = changeSaver(variables, origin.scope, run);
  const response = await runRequestPipeline(
    toPipelineRequest(request),
    {
      isApp: true,
      request: {
        async sendSecure(state) {
          // The core fills the request from its file, which must hold what a pre-request script has set.
          await saveChanges().catch(warnOfLostValues);
          return sendSecure(state, signal, { ...origin, isQuiet });
        },
      },
      runtime: {
        getRuntimeVariables: (document) => collectRuntimeVariableRows(childrenOf(document)),
        async saveRuntimeVariables(state, received, rows) {
          const missed = captureValues(rows, state, received, section, variables);
          await saveChanges();
          return missed;
        },
        onCaptureFailed: warnOfLostValues,
      },
    },
    section,
    signal,
    {
      hooks: hookRegistry,
      waitForHook: (extensionId, work) => run.waitFor(() => extensionId, work),
      isQuiet,
      requestFilePath: variablesFile,
      auth: request.auth,
      protocolType: request.protocolType,
      operationType: request.operationType,
      preRequestResult: request.preRequestResult,
    },
  );
  await saveChanges().catch(warnOfLostValues);
  const { checkConnected } = response;
  if (checkConnected)
    response.checkConnected = async (...connection) => {
      const checked = await checkConnected(...connection);
      await saveChanges().catch(warnOfLostValues);
      return checked;
    };
  return response;
}

/** Gives the function that writes to the run's environment what was set in `variables` since its last call. */
function changeSaver(
  variables: Record<string, unknown>,
  scope: RequestScope,
  run: RequestRun,
): () => Promise<void> {
  let saved = { ...variables };
  return async () => {
    const changed = Object.entries(variables).filter(([name, value]) => !Object.is(saved[name], value));
    saved = { ...variables };
    if (changed.length === 0) return;
    await bridge.request
      .saveVariables(Object.fromEntries(changed), scope)
      .finally(() => run.noteChangedVariables());
    void invalidateRuntimeVariables();
  };
}

function warnOfLostValues(failure: unknown): void {
  console.error('Error saving runtime variables:', failure);
  toast.warning("Couldn't save the runtime variables", {
    description: messageOf(failure),
    closeButton: true,
  });
}

async function sendSecure(
  state: RequestState,
  signal: AbortSignal,
  origin: RequestOrigin & { isQuiet: boolean },
): Promise<SecureRequestReply> {
  signal.throwIfAborted();
  const id = crypto.randomUUID();
  const cancel = () => bridge.request.cancel(id);
  signal.addEventListener('abort', cancel);
  const reply = await bridge.request
    .sendSecure(state, undefined, { id, ...origin })
    .finally(() => signal.removeEventListener('abort', cancel));
  if (reply.largeBody) reply.body = await fetchBody(reply.largeBody, signal);
  signal.throwIfAborted();
  return reply;
}

/** Piece by piece into one buffer: `response.bytes()` would stall the page. */
async function fetchBody(
  { address, size }: { address: string; size: number },
  signal: AbortSignal,
): Promise<Uint8Array> {
  const reader = (await fetch(address, { signal })).body?.getReader();
  const bytes = new Uint8Array(size);
  let end = 0;
  for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
    bytes.set(piece.value, end);
    end += piece.value.length;
  }
  if (end < size) throw new Error('The response was received, but its body did not reach the window.');
  return bytes;
}
