/*
 * Makes a complete request from the few fields that a caller knows, so that later steps find
 * lists, texts and an `auth` in place. Each call draws a new `tabId`. A default steps in for
 * undefined or null only: an empty `url` or `method` that was given stays empty.
 */
import type { RequestObject } from '@pelmor/contract';

type GivenFields =
  | '_id'
  | 'method'
  | 'url'
  | 'params'
  | 'headers'
  | 'path_params'
  | 'content_type'
  | 'body'
  | 'body_params'
  | 'auth'
  | 'prescript'
  | 'postscript';

export function createNewRequestObject(given: Partial<Pick<RequestObject, GivenFields>> = {}): RequestObject {
  return {
    tabId: crypto.randomUUID(),
    _id: given._id,
    collection_id: undefined,
    parent_id: undefined,
    name: 'Undefined',
    method: given.method ?? 'GET',
    url: given.url ?? '',
    params: given.params ?? [],
    headers: given.headers ?? [],
    path_params: given.path_params ?? [],
    content_type: given.content_type ?? 'none',
    body: given.body ?? '',
    body_params: given.body_params ?? [],
    auth: given.auth ?? { enabled: false, type: 'none' },
    prescript: given.prescript ?? '',
    postscript: given.postscript ?? '',
    isModified: false,
  };
}
