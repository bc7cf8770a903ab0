import type { PageResponse, RequestMembers } from '@pelmor/sdk/ui';
import { requestOrchestrator } from '../requestOrchestrator';
import { buildRequest } from './executeSection';
import { RequestRun } from './RequestRun';
import { findSection } from './readSections';
import { sendRequestHybrid } from './sendRequestHybrid';

/** Asks a section's server for something that the editor needs, such as a schema. */
export const sendQuietly: RequestMembers['sendQuietly'] = async (
  editor,
  pos,
  change,
): Promise<PageResponse> => {
  const run = new RequestRun(editor);
  try {
    const section = await findSection(run, { pos });
    const { request, view, scope } = await buildRequest(run, section, requestOrchestrator.requestHandlers, {
      change,
    });
    return await sendRequestHybrid(request, view, run, { scope }, true);
  } finally {
    run.end();
  }
};
