import { messageOf, type ResponseState } from '@pelmor/contract';

export const describePluginFailure = (extensionId: string, task: string, error: unknown): string =>
  `The plugin "${extensionId}" failed while it was ${task}: ${messageOf(error)}`;

/** A check that crashes has found nothing wrong: without a failed entry, the request would pass for a good one. */
export function reportPluginFailure(
  response: Pick<ResponseState, 'metadata'>,
  extensionId: string,
  task: string,
  error: unknown,
): void {
  const message = describePluginFailure(extensionId, task, error);
  const earlier = response.metadata?.reportEntries;
  response.metadata = {
    ...response.metadata,
    reportEntries: [
      ...(Array.isArray(earlier) ? earlier : []),
      { type: 'assertion', passed: false, message },
    ],
  };
}
