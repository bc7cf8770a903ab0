/*
 * Translates a request object into the state that the pipeline sends. `toSharedState` prepares
 * what all protocols need: rows that are switched on, authentication, cookies and redirects. REST
 * requests are then built field by field, while other protocols keep their own fields as well.
 */
import type { KeyValueRow, RequestBody, RequestObject, RequestState } from '@pelmor/contract';
import { authQueryRow, buildAuthHeaders, lateAuth } from '../authentication/buildAuthHeaders';
import { valueToText } from '../capture/valueToText';

type SharedFields = Pick<
  RequestObject,
  'headers' | 'params' | 'path_params' | 'cookies' | 'auth' | 'options'
>;
type SharedState = Pick<
  RequestState,
  'headers' | 'queryParams' | 'pathParams' | 'cookies' | 'auth' | 'metadata'
>;

/** The request as it is handed to the sender. */
export function toPipelineRequest(request: RequestObject): RequestState {
  const { protocolType = 'rest' } = request;
  // The shared state is spread last, so its prepared headers and authentication replace the raw
  // ones. The content type `none` becomes undefined.
  if (protocolType !== 'rest')
    return {
      ...request,
      ...toSharedState(request),
      contentType:
        request.contentType ?? (request.content_type === 'none' ? undefined : request.content_type),
    };
  return {
    ...toSharedState(request),
    protocolType,
    method: request.method,
    url: request.url,
    body: isYaml(request.content_type) ? textBody(request.body) : request.body,
    contentType: request.content_type === 'none' ? undefined : request.content_type,
    bodyParams: request.body_params
      ?.filter((row) => row.value !== null)
      .map((row) => ({ ...sentRow(row), type: row.type, enabled: row.enabled })),
    binary: request.binary,
    preRequestResult: request.preRequestResult,
  };
}

/** What requests of every protocol have in common, ready to be sent. */
export function toSharedState(request: Partial<SharedFields>): SharedState {
  // Authentication can end up in three places: among the headers, as one more query row after the
  // request's own, or in `auth` through `lateAuth`.
  const authRow = authQueryRow(request.auth);
  return {
    headers: buildAuthHeaders(request.headers, request.auth),
    queryParams: [...enabledRows(request.params), ...(authRow ? [authRow] : [])],
    pathParams: enabledRows(request.path_params),
    cookies: enabledRows(request.cookies),
    auth: lateAuth(request.auth),
    metadata: request.options?.follow_redirects === 'false' ? { follow_redirects: false } : {},
  };
}

function enabledRows(rows: readonly KeyValueRow[] = []): KeyValueRow[] {
  // A row without an `enabled` field counts as switched on, and a missing list gives an empty one.
  return rows.filter((row) => row.enabled !== false).map(sentRow);
}

function sentRow({ key, value, omitIfUnresolved }: KeyValueRow): KeyValueRow {
  // Builds the row anew, so fields such as `importedFrom` don't travel on. `bodyParams` puts
  // `type` and `enabled` back afterwards, since rows that are switched off are kept there.
  return { key, value, enabled: true, omitIfUnresolved: omitIfUnresolved === true };
}

function isYaml(contentType: string): boolean {
  // Matches the bare type only; one with parameters, such as `; charset=utf-8`, doesn't count.
  return /^(application|text)\/(x-)?yaml$/.test(contentType);
}

function textBody(body: RequestBody | undefined): string {
  return body === undefined || body === null ? '' : valueToText(body);
}
