import { applyRuntimeCaptures, RequestOrchestrator } from '@pelmor/engine';
import type { PelmBlock, SectionDocument } from '@pelmor/sdk';
import { findRequestContainerBlock } from '../plugins/blockSchemas';
import { buildRunResult } from './buildRunResult';
import { checkBlockPlugins } from './checkBlockPlugins';
import { type CliSendOptions, createCliRuntimeContext, readCaptureRows } from './createCliRuntimeContext';
import { findSecrets } from './findSecrets';
import { getRequestPreview } from './getRequestPreview';
import type { RunResult } from './RunResult';
import { assertWhole } from './readBlocks';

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
  try {
    assertWhole(blocks);
    await checkBlockPlugins(blocks);
    if (!holdsRequest(blocks)) return undefined;
    send.signal?.throwIfAborted();
    const context = createCliRuntimeContext(send);
    const sending = RequestOrchestrator.getInstance().executeRequest(section, context);
    const response = await untilAborted(sending, send.signal);
    const result = buildRunResult(response, () => getRequestPreview(blocks), keepBody);
    result.secrets = findSecrets(blocks, send);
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
      error: error instanceof Error ? error.message : String(error),
      ...(Object.keys(headers).length > 0 && { requestHeaders: headers }),
      ...(body !== undefined && { requestBody: body }),
    };
  }
}

function untilAborted<Value>(work: Promise<Value>, signal?: AbortSignal): Promise<Value> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason);
    signal.addEventListener('abort', abort, { once: true });
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}

const requestTypes = ['request', 'api', 'gqlquery', 'socket-request'];

/** Also when the plugin that reads its kind isn't loaded: then the request must fail, not vanish. */
function holdsRequest(blocks: PelmBlock[]): boolean {
  return Boolean(findRequestContainerBlock(blocks)) || blocks.some(({ type }) => requestTypes.includes(type));
}

/** A section is one request. Whoever writes by hand may forget the separator before the next. */
export function countOwnRequests(blocks: PelmBlock[]): number {
  return blocks.filter(({ type, attrs }) => requestTypes.includes(type) && !attrs?.importedFrom).length;
}
