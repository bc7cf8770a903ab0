/*
 * Fills variables into a request that has already been read: its address, the keys and values of
 * its rows, a text body and the texts of its authentication. Everything else, scripts included,
 * passes through the spread as it is, and the given request isn't changed.
 */
import type { KeyValueRow, RequestObject } from '@pelmor/contract';
import { replaceTemplateVariables } from '../variables/replaceReferences';
import type { Variables } from './getTable';
import { mapTexts } from './mapTexts';

/** A copy of the request with `{{name}}` filled wherever it is sent from. Unknown names stay as written. */
export function applyEnvToRequest(request: RequestObject, variables: Variables): RequestObject {
  const fill = (text: string) => replaceTemplateVariables(text, variables);
  // The spread keeps a row's other fields, such as `enabled` and `omitIfUnresolved`.
  const fillRow = (row: KeyValueRow) => ({ ...row, key: fill(row.key), value: fill(row.value) });
  return {
    ...request,
    url: fill(request.url),
    headers: request.headers.map(fillRow),
    params: request.params.map(fillRow),
    path_params: request.path_params.map(fillRow),
    body: typeof request.body === 'string' ? fill(request.body) : request.body,
    body_params: request.body_params.map((row) => ({ ...row, value: fill(row.value) })),
    auth: mapTexts(request.auth, fill),
  };
}
