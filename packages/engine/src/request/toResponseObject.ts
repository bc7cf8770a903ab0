/*
 * Copies the state of a response into the shape for plugins, with a new list of headers and null
 * errors turned into undefined.
 */
import type { ResponseObject, ResponseState } from '@pelmor/contract';
import { setLazyBody } from '../pipeline/decodeBody';

/** The response as the plugins' response handlers receive it. */
export function toResponseObject(state: ResponseState, preRequestResult?: unknown): ResponseObject {
  const { bodyBytes } = state;
  const response: ResponseObject = {
    statusCode: state.status,
    statusMessage: state.statusText,
    headers: state.headers.map(({ key, value }) => ({ key, value })),
    protocol: state.protocol,
    operationType: state.operationType,
    contentType: state.contentType,
    body: bodyBytes ? null : state.body,
    url: state.url,
    elapsedTime: state.timing.duration,
    bytesContent: state.bytesContent,
    error: state.error ?? undefined,
    requestMeta: state.requestMeta,
    testRunnerResult: state.testRunnerResult,
    prerequestResult: preRequestResult,
    metadata: state.metadata,
  };
  // When there are bytes, `body` starts as null and `state.body` isn't touched here. It is read
  // only through this function, which puts off the work of decoding.
  if (bodyBytes) setLazyBody(response, bodyBytes, () => state.body);
  return response;
}
