import type { ResponseObject, ResponseState } from '@pelmor/contract';

/** The response as the plugins' response handlers receive it. */
export function toResponseObject(state: ResponseState, preRequestResult?: unknown): ResponseObject {
  return {
    statusCode: state.status,
    statusMessage: state.statusText,
    headers: state.headers.map(({ key, value }) => ({ key, value })),
    protocol: state.protocol,
    operationType: state.operationType,
    contentType: state.contentType,
    body: state.body,
    url: state.url,
    elapsedTime: state.timing.duration,
    bytesContent: state.bytesContent,
    error: state.error ?? undefined,
    requestMeta: state.requestMeta,
    testRunnerResult: state.testRunnerResult,
    prerequestResult: preRequestResult,
    metadata: state.metadata,
  };
}
