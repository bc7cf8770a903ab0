/*
 * Reads the capture rows from the section's document, hands them to the host's runtime functions
 * to be stored, and turns the rows without a value into report entries on the response. It returns
 * early when there is nothing to do.
 */
import type { RequestState, ResponseState } from '@pelmor/contract';
import type { SectionDocument } from './hookContexts';
import type { RequestEngineContext } from './requestEngineContext';

/** Stores what the section's `runtime-variables` rows ask for, and reports those that find nothing. */
export async function captureRuntimeVariables(
  { state, runtime }: RequestEngineContext,
  section: SectionDocument,
  request: RequestState,
  response: ResponseState,
): Promise<void> {
  if (!runtime?.getRuntimeVariables || !runtime.saveRuntimeVariables) return;
  const document = section.getJSON();
  // Rows may stand in linked blocks; a runtime that cannot expand them gets the document as it is.
  const expanded = (await runtime.expandLinkedBlocks?.(document)) ?? document;
  const rows = await runtime.getRuntimeVariables(expanded);
  if (rows.length === 0) return;
  const folder = (await state?.get())?.activeDirectory ?? '';
  const missed = (await runtime.saveRuntimeVariables(request, response, rows, folder)) ?? [];
  if (missed.length === 0) return;
  const reportEntries = missed.map(({ key, value }) => ({
    type: 'capture',
    message: `Nothing captured for ${key}: ${value} has no value. The variable stays as it was.`,
  }));
  // Assigned only when something was missed; the other metadata fields are carried over.
  response.metadata = { ...response.metadata, reportEntries };
}
