import { isAbsolute, resolve } from 'node:path';
import type { KeyValueRow, PelmBlock, RequestState, SecureRequestReply } from '@pelmor/contract';
import {
  applyRuntimeCaptures,
  childrenOf,
  collectRuntimeVariableRows,
  formatUnresolvedVariablesMessage,
  type RequestEngineContext,
  readableBody,
  replaceReferences,
  UnresolvedVariablesError,
} from '@pelmor/engine';
import { requestFileReader, sendSecureRequest } from '@pelmor/engine/node';

export interface CliVariables {
  env: Record<string, string>;
  /** Values captured from earlier responses; requests see what is in it when they are sent. */
  runtimeVars: Record<string, unknown>;
  /** Variables of `env` that reports mask. */
  privateNames?: readonly string[];
}

export interface CliSendOptions extends CliVariables {
  projectRoot?: string;
  /** More requests follow, which may use the same connections. */
  keepConnections?: boolean;
  /** Fails the request that is under way. */
  signal?: AbortSignal;
  /** The signal closes its connection too, at the cost of a listener for each request. */
  closesOnAbort?: boolean;
  /** Hears of each file from outside the project that is read. */
  onOutsideFile?: (path: string) => void;
}

/** Lets the request engine send without a window: no sessions, no proxy, and captured values only in memory. */
export function createCliRuntimeContext(
  options: CliSendOptions,
  onSend: (request: RequestState) => void,
): RequestEngineContext {
  let scriptVariables: Record<string, unknown> | undefined;
  return {
    isApp: false,
    request: {
      sendSecure: (request) => {
        scriptVariables = request.metadata?.scriptVariables;
        onSend(request);
        return cliSendSecure(request, options);
      },
    },
    runtime: {
      getRuntimeVariables: (document) => readCaptureRows(childrenOf(document), options, scriptVariables),
      saveRuntimeVariables: (request, { requestMeta, ...response }, rows) => {
        const { url, method, headers = [], body } = requestMeta ?? {};
        const requestHeaders = Object.fromEntries(headers.map(({ key, value }) => [key, value]));
        return applyRuntimeCaptures(
          rows,
          { url, method, requestHeaders, requestBody: body ?? request.body },
          {
            ...response,
            body: readableBody(response.body, response.contentType),
            durationMs: response.timing.duration,
            size: response.bytesContent,
          },
          options.runtimeVars,
        );
      },
    },
  };
}

/** What a section wants to keep of its response, with the variables of the rows filled. */
export function readCaptureRows(
  blocks: PelmBlock[],
  { env, runtimeVars }: CliVariables,
  scriptVariables?: Record<string, unknown>,
): KeyValueRow[] {
  const sources = { environment: env, runtimeVariables: runtimeVars, scriptVariables };
  return collectRuntimeVariableRows(blocks).map((row) => ({
    ...row,
    value: replaceReferences(row.value, sources),
  }));
}

export async function cliSendSecure(
  request: RequestState,
  { env, runtimeVars, projectRoot, keepConnections, signal, closesOnAbort, onOutsideFile }: CliSendOptions,
): Promise<SecureRequestReply> {
  try {
    // The run may have ended during a pre-request script.
    signal?.throwIfAborted();
    const { scriptVariables } = request.metadata ?? {};
    const sources = { environment: env, runtimeVariables: runtimeVars, scriptVariables };
    const readFile = requestFileReader(projectRoot ?? process.cwd(), (file) => {
      onOutsideFile?.(file);
      return true;
    });
    const result = await sendSecureRequest(request, {
      replaceVar: (text, isJson) => replaceReferences(text, sources, isJson),
      async readFile(path) {
        const content = await readFile(path);
        // Without a project, a stranger's document reaches all that lies below the working folder.
        if (!projectRoot && !isAbsolute(path)) onOutsideFile?.(resolve(path));
        return content;
      },
      environment: runtimeVars,
      keepConnections,
      signal: closesOnAbort ? signal : undefined,
      followRedirects: request.metadata?.follow_redirects,
      isDesktopApp: false,
    });
    if (result.kind === 'http') return result;
    const { protocol, resolvedUrl: url, resolvedHeaders } = result;
    const headers = Object.entries(resolvedHeaders).map(([key, value]) => ({ key, value }));
    return {
      status: 0,
      statusText: 'Handoff',
      protocolType: protocol,
      requestMeta: { method: request.method, url, headers, httpVersion: protocol.toUpperCase() },
    };
  } catch (error) {
    const message = describeFailure(error);
    return { status: 0, statusText: message, error: message };
  }
}

function describeFailure(error: unknown): string {
  if (!(error instanceof UnresolvedVariablesError))
    return error instanceof Error && error.message ? error.message : 'Request failed';
  // The window's advice names a file that a run doesn't read.
  const token = error.unresolved.find((name) => /^process\.\w+_access_token$/.test(name));
  const outside = 'in an environment file or as a variable of the process';
  return formatUnresolvedVariablesMessage(error.unresolved, {
    environment: `Give them ${outside}, or fix the spelling.`,
    runtime: token
      ? `Get the OAuth 2 token in the window, and give it as \`${token.slice('process.'.length)}\` ${outside}.`
      : `Capture them in an earlier request of the run. A value that is given ${outside} is written without \`process.\`.`,
  });
}
