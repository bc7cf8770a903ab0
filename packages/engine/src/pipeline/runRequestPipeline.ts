import {
  type KeyValueRow,
  messageOf,
  type RequestAuth,
  type RequestState,
  type ResponseObject,
  type ResponseState,
  type SecureRequestReply,
} from '@pelmor/contract';
import { unknownEncoding } from '../request/contentEncodings';
import { toResponseObject } from '../request/toResponseObject';
import { UnresolvedVariablesError, unresolvedMessagePrefix } from '../variables/unresolvedVariables';
import { captureRuntimeVariables } from './captureRuntimeVariables';
import { contentTypeOf, decodeBody, headerValueOf, setLazyBody } from './decodeBody';
import { type HookFailure, HookRegistry, type WaitForHook } from './HookRegistry';
import type { SectionDocument } from './hookContexts';
import { PipelineStage } from './pipelineStage';
import { describePluginFailure, reportPluginFailure } from './reportPluginFailure';
import type { RequestEngineContext } from './requestEngineContext';

export interface PipelineOptions {
  preRequestResult?: unknown;
  protocolType?: string;
  operationType?: string;
  /** For the hooks that compile the request. */
  auth?: RequestAuth;
  /** The document that holds the request; its folder decides which variables apply. */
  requestFilePath?: string;
  hooks?: HookRegistry;
  /** Awaits a hook's work, to tell which plugin the request waits for. */
  waitForHook?: WaitForHook;
  /** The response is only for the caller: nothing is captured from it, and no hook sees it. */
  isQuiet?: boolean;
}

/** A response, with the id of its session where the request opened one. */
export type PipelineResponse = ResponseObject &
  Pick<SecureRequestReply, 'wsId' | 'grpcId' | 'subscriptionId'> & {
    /** Of a session: has the checks made that wait for its connection, and gives the response with their results. */
    checkConnected?(status: number, statusText: string): Promise<ResponseObject>;
  };

/**
 * Sends one request with the plugins' hooks around it. Every failure comes back as a response with `error`;
 * only a window gets an `UnresolvedVariablesError` thrown, which it shows in its own way.
 */
export async function runRequestPipeline(
  requestState: RequestState,
  context: RequestEngineContext,
  section: SectionDocument,
  signal?: { readonly aborted: boolean },
  options: PipelineOptions = {},
): Promise<PipelineResponse> {
  let start = performance.now();
  const { hooks = HookRegistry.getInstance() } = options;
  const metadata: Record<string, unknown> = {};
  /** Of the hooks before sending. */
  const failures: HookFailure[] = [];
  try {
    const request = await prepare(requestState, context, section, metadata, options, hooks, failures);
    const reply = await context.request.sendSecure(request, signal && { aborted: signal.aborted });
    start += reply.waitedMs ?? 0;
    if (context.isApp && reply.error?.startsWith(unresolvedMessagePrefix))
      throw new UnresolvedVariablesError([], reply.error);
    if (!reply.ok && !reply.status)
      return withFailures(
        {
          ...failedReply(reply, start, options),
          // What its script printed may tell why.
          ...(!context.isApp && { metadata: { reportEntries: metadata.reportEntries } }),
        },
        failures,
      );

    const response = readReply(reply, request, start, context.isApp);
    if (options.isQuiet) return toResponseObject(response, options.preRequestResult);
    // A stream has only been opened: it has nothing to capture, and null would replace good values.
    const checkConnected =
      reply.wsId || reply.grpcId || reply.subscriptionId ? delayChecks(response) : undefined;
    if (!checkConnected)
      // The server has acted: a failure here must not look as if the request had to be sent again.
      await captureRuntimeVariables(context, section, request, response).catch((error) =>
        context.runtime?.onCaptureFailed?.(error),
      );
    const failuresAfter = await hooks.executeHooks(
      PipelineStage.PostProcessing,
      { editor: section, requestState: request, responseState: response, metadata },
      options.waitForHook,
    );
    for (const { extensionId, error } of failures)
      reportPluginFailure(response, extensionId, 'preparing the request', error);
    for (const { extensionId, error } of failuresAfter)
      reportPluginFailure(response, extensionId, 'checking the response', error);
    // Not spread, which would read a lazy body.
    return Object.assign(toResponseObject(response, options.preRequestResult), {
      requestHeaders: reply.requestMeta?.headers ?? sentHeaders(request.headers),
      requestBody: reply.requestMeta?.body ?? request.body,
      ...sessionOf(reply),
      ...(checkConnected && { checkConnected }),
    });
  } catch (error) {
    if (context.isApp && error instanceof UnresolvedVariablesError) throw error;
    const stopped: PipelineResponse = {
      ...failure(start, messageOf(error), options),
      protocol: options.protocolType,
      operationType: options.operationType,
      // What a script printed before it stopped the request.
      ...('preScriptError' in metadata && { metadata: { reportEntries: metadata.reportEntries } }),
      requestMeta: {
        method: requestState.method,
        url: requestState.url,
        headers: sentHeaders(requestState.headers),
      },
    };
    return withFailures(stopped, failures);
  }
}

/** Without a response there are no checks to show them among, and one of them may be the reason. */
const withFailures = (response: PipelineResponse, failures: HookFailure[]): PipelineResponse => ({
  ...response,
  error: [response.error, ...failures.map(describePreparation)].join('\n'),
});

const describePreparation = ({ extensionId, error }: HookFailure) =>
  describePluginFailure(extensionId, 'preparing the request', error);

/** Runs the hooks before sending; throws when one of them stops the request. */
async function prepare(
  requestState: RequestState,
  context: RequestEngineContext,
  section: SectionDocument,
  metadata: Record<string, unknown>,
  options: PipelineOptions,
  hooks: HookRegistry,
  failures: HookFailure[],
): Promise<RequestState> {
  let request = requestState;
  request.metadata ??= {};

  let cancelled = false;
  const cancel = () => {
    cancelled = true;
  };
  failures.push(
    ...(await hooks.executeHooks(
      PipelineStage.PreProcessing,
      { editor: section, requestState: request, cancel },
      options.waitForHook,
    )),
  );
  if (cancelled) throw new Error('Request cancelled during pre-processing');

  const add = (field: 'headers' | 'queryParams') => (key: string, value: string) => {
    request[field] = [...(request[field] ?? []), { key, value, enabled: true }];
  };
  const compilation = {
    editor: section,
    requestState: request,
    auth: options.auth,
    addHeader: add('headers'),
    addQueryParam: add('queryParams'),
  };
  failures.push(
    ...(await hooks.executeHooks(PipelineStage.RequestCompilation, compilation, options.waitForHook)),
  );

  request = (await context.runtime?.preSendProcess?.(request)) ?? request;
  let reason: string | undefined;
  const sending = {
    editor: section,
    requestState: request,
    metadata,
    cancel: (text?: string) => {
      reason ??= text || 'Request cancelled before sending';
    },
  };
  failures.push(...(await hooks.executeHooks(PipelineStage.PreSend, sending, options.waitForHook)));
  if (reason !== undefined) throw new Error(reason);
  const { scriptCancelled, preScriptError } = Object.assign({}, metadata, request.metadata);
  if (scriptCancelled)
    throw new Error(`Request cancelled by pre-request script${preScriptError ? `: ${preScriptError}` : ''}`);
  if (preScriptError) throw new Error(`Pre-request script error: ${preScriptError}`);

  const { requestFilePath } = options;
  if (requestFilePath) request.metadata = { ...request.metadata, requestFilePath };
  return request;
}

function readReply(
  reply: SecureRequestReply,
  request: RequestState,
  start: number,
  isApp: boolean,
): ResponseState {
  const headers = (reply.headers ?? []).map(([key, value]) => ({ key, value }));
  const contentType = contentTypeOf(headers);
  const bytesContent = reply.body?.length ?? 0;
  const packedWith = unknownEncoding(headerValueOf(headers, 'content-encoding'));
  const body = isApp ? null : decodeBody(reply.body, contentType);
  // A large body must not be held twice, as bytes and as text.
  if (typeof body === 'string' && reply.body) reply.body = null;
  const end = performance.now();
  const response: ResponseState = {
    status: reply.status ?? 0,
    statusText: reply.statusText ?? '',
    headers,
    protocol: reply.protocol,
    operationType: reply.operationType,
    contentType,
    body,
    // Whole milliseconds, as checks show it and captures keep it.
    timing: { start, end, duration: Math.round(end - start) },
    bytesContent,
    url: reply.requestMeta?.url ?? request.url,
    error: reply.error ?? null,
    requestMeta: reply.requestMeta,
    metadata: packedWith && bytesContent > 0 ? { bodyProblem: `Packed with "${packedWith}"` } : {},
  };
  const bytes = reply.body;
  // A window shows and saves the bytes as they came.
  if (isApp && bytes) setLazyBody(response, bytes, () => decodeBody(bytes, contentType, true));
  return response;
}

function delayChecks(response: ResponseState): PipelineResponse['checkConnected'] {
  const checks: (() => unknown)[] = [];
  response.onceConnected = (check) => checks.push(check);
  return async (status, statusText) => {
    const end = performance.now();
    const { start } = response.timing;
    Object.assign(response, { status, statusText, timing: { start, end, duration: end - start } });
    for (const check of checks.splice(0)) await check();
    return toResponseObject(response);
  };
}

function failedReply(reply: SecureRequestReply, start: number, options: PipelineOptions): PipelineResponse {
  const headers = (reply.headers ?? []).map(([key, value]) => ({ key, value }));
  const contentType = contentTypeOf(headers);
  return {
    ...failure(start, reply.error || reply.statusText || 'Request failed', options),
    // An MCP server's reason, and where to authorise, stand in the body.
    ...(reply.body && { contentType, body: decodeBody(reply.body, contentType) }),
    statusMessage: reply.statusText ?? '',
    protocol: reply.protocol ?? options.protocolType,
    operationType: reply.operationType ?? options.operationType,
    requestMeta: reply.requestMeta,
    ...sessionOf(reply),
  };
}

function failure(start: number, error: string, { preRequestResult }: PipelineOptions): ResponseObject {
  return {
    statusCode: 0,
    statusMessage: '',
    headers: [],
    contentType: null,
    body: null,
    url: '',
    elapsedTime: performance.now() - start,
    bytesContent: 0,
    error,
    prerequestResult: preRequestResult,
  };
}

function sessionOf({ wsId, grpcId, subscriptionId }: SecureRequestReply) {
  return {
    ...(wsId !== undefined && { wsId }),
    ...(grpcId !== undefined && { grpcId }),
    ...(subscriptionId !== undefined && { subscriptionId }),
  };
}

function sentHeaders(rows: readonly KeyValueRow[] = []) {
  return rows.filter((row) => row.enabled !== false).map(({ key, value }) => ({ key, value }));
}
