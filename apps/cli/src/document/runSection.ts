import { messageOf } from '@pelmor/contract';
import { describeBrokenBlock } from '@pelmor/document';
import { applyRuntimeCaptures, findSecrets, RequestOrchestrator } from '@pelmor/engine';
import type { PelmBlock, SectionDocument } from '@pelmor/sdk';
import { isRequestBlock } from '../plugins/blockSchemas';
import { describeMissingPlugin } from '../plugins/loadFailures';
import { buildRunResult, receivedCredentials } from './buildRunResult';
import { checkBlockPlugins } from './checkBlockPlugins';
import { type CliSendOptions, createCliRuntimeContext, readCaptureRows } from './createCliRuntimeContext';
import { getRequestPreview } from './getRequestPreview';
import type { RunResult } from './RunResult';

/** Builds and sends the request of one section; gives nothing when it holds none. */
export async function runSection(
  blocks: PelmBlock[],
  send: CliSendOptions,
  keepBody?: boolean,
): Promise<RunResult | undefined> {
  const start = performance.now();
  const section: SectionDocument = {
    getJSON: () => ({ type: 'doc', content: blocks }),
    __cliEnv: send.env,
    __cliVars: send.runtimeVars,
    __cliProjectRoot: send.projectRoot,
  };
  // Scripts and captures change the variables, so their values are noted before, at and after sending.
  const { secrets, collect } = findSecrets(blocks, send);
  const outsideFiles: string[] = [];
  const onOutsideFile = (file: string) => void outsideFiles.push(file);
  try {
    const broken = describeBrokenBlock(blocks);
    if (broken) throw new Error(broken);
    await checkBlockPlugins(blocks);
    if (!blocks.some(isRequestBlock)) return undefined;
    const missing = describeMissingPlugin();
    if (missing) throw new Error(missing);
    send.signal?.throwIfAborted();
    const context = createCliRuntimeContext({ ...send, onOutsideFile }, (request) =>
      collect(request.metadata?.scriptVariables),
    );
    const sending = RequestOrchestrator.getInstance().executeRequest(section, context);
    const response = await untilAborted(sending, send.signal);
    const result = buildRunResult(response, () => getRequestPreview(blocks), keepBody);
    collect();
    result.secrets = result.error ? [...secrets, ...receivedCredentials(response)] : secrets;
    if (outsideFiles.length > 0) result.outsideFiles = outsideFiles;
    // With a response, they were captured as soon as it came, so that its scripts see them.
    if (response.statusCode === 0)
      applyRuntimeCaptures(readCaptureRows(blocks, send), result, result, send.runtimeVars);
    return result;
  } catch (error) {
    const { url, method, headers, body } = getRequestPreview(blocks);
    return {
      protocol: 'rest',
      method,
      url,
      success: false,
      durationMs: performance.now() - start,
      error: messageOf(error),
      secrets,
      ...(outsideFiles.length > 0 && { outsideFiles }),
      ...(Object.keys(headers).length > 0 && { requestHeaders: headers }),
      ...(body !== undefined && { requestBody: body }),
    };
  }
}

/** One listener serves all requests of a run; one for each would take a share of its time. */
const waiting = new WeakMap<AbortSignal, Set<(reason: unknown) => void>>();

function untilAborted<Value>(work: Promise<Value>, signal?: AbortSignal): Promise<Value> {
  if (!signal) return work;
  const rejects = waiting.get(signal) ?? new Set();
  if (!waiting.has(signal)) {
    waiting.set(signal, rejects);
    signal.addEventListener('abort', () => {
      for (const reject of rejects) reject(signal.reason);
    });
  }
  return new Promise((resolve, reject) => {
    rejects.add(reject);
    work.then(resolve, reject).then(() => rejects.delete(reject));
  });
}
