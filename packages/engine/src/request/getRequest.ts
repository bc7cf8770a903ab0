/*
 * Turns the blocks of a section into one request object. `readRequest` gathers address, scripts,
 * tables and authentication and shapes them by protocol. If variables are given, the pre-request
 * script runs next, and the variables that it leaves are filled into the result. The order
 * matters: the script's text comes out of the request, and its variables must exist before the
 * last filling.
 */
import type { PelmBlock, ProtocolType, RequestObject } from '@pelmor/contract';
import { applyEnvToRequest } from './applyEnvToRequest';
import { buildHeadersWithCookies } from './buildHeadersWithCookies';
import { createNewRequestObject } from './createNewRequestObject';
import { getTable, rowsToRecord, type Variables } from './getTable';
import { findNode, findNodes, textAttribute, textOf } from './nodes';
import { parseAuthNode } from './parseAuthNode';

/** Runs a pre-request script over the variables and gives back the variables that it leaves. */
export type RunPreRequestScript = (
  script: string,
  variables: Variables,
) => Promise<{ result: unknown; variables: Variables }>;

const streams: readonly string[] = ['ws', 'wss', 'grpc', 'grpcs'];

/** Reads a section's blocks into a request. Bodies belong to the plugins that own the body blocks. */
export async function getRequest(
  section: PelmBlock,
  id?: string,
  variables?: Variables,
  runScript?: RunPreRequestScript,
): Promise<RequestObject> {
  const request = readRequest(section, id, variables);
  // Without variables no script runs and every `{{name}}` stays as written.
  if (!variables) return request;
  // Table rows were already filled with the earlier variables. A name unknown then is still
  // written out in them, so one that the script sets is filled in the next step.
  const script = runScript ? await runScript(request.prescript, variables) : { result: undefined, variables };
  return { ...applyEnvToRequest(request, script.variables), preRequestResult: script.result };
}

function readRequest(section: PelmBlock, id?: string, variables?: Variables): RequestObject {
  const graphql = findNode(section, 'gqlquery');
  const socket = findNode(section, 'socket-request');
  // If several kinds stand side by side, `api` goes before `request`, and both before the socket.
  const block = findNode(section, 'api') ?? findNode(section, 'request') ?? socket;
  const url = textOfFirst([findNode(graphql, 'gqlurl'), findNode(block, 'url'), findNode(block, 'surl')]);
  const scheme = (textOf(findNode(socket, 'smethod')) || textAttribute(socket, 'method')).toLowerCase();
  // A GraphQL block wins over any scheme, and an unknown scheme such as `http` falls back to REST.
  const protocol = graphql ? 'graphql' : streams.includes(scheme) ? scheme : 'rest';

  // A section without usable authentication gives undefined here, which becomes the disabled
  // `none`.
  const created = createNewRequestObject({ _id: id, url, auth: parseAuthNode(section) });
  const scripts = {
    prescript: textAttribute(findNode(section, 'pre_request_block'), 'body'),
    postscript: findNodes(section, 'post_request_block')
      .map((script) => textAttribute(script, 'body'))
      .join('\n'),
  };
  const headers = buildHeadersWithCookies(section, variables);
  const params = getTable('query-table', section, variables);
  const protocolType = (type: ProtocolType) => ({ ...created, ...scripts, protocolType: type });

  switch (protocol) {
    case 'ws':
    case 'wss':
      // Both schemes share one type. The address is read from the socket block itself, since `url`
      // may come from another block.
      return {
        ...created,
        protocolType: 'wss',
        method: 'CONNECT',
        url: textOf(findNode(socket, 'surl')),
        headers,
        params,
      };
    case 'grpc':
    case 'grpcs':
      // The type is `grpc` for both, so only the method still tells `GRPCS` from `GRPC`.
      return { ...protocolType('grpc'), method: protocol.toUpperCase() };
    case 'graphql':
      return {
        ...protocolType('graphql'),
        method: 'POST',
        headers,
        params,
        content_type: 'application/json',
      };
    default:
      return {
        ...protocolType('rest'),
        method: textOf(findNode(block, 'method')) || 'GET',
        headers,
        params,
        path_params: getTable('path-table', section, variables),
        options: rowsToRecord(getTable('options-table', section, variables)),
      };
  }
}

function textOfFirst(nodes: (PelmBlock | undefined)[]): string {
  return nodes.map(textOf).find((text) => text !== '') ?? '';
}
