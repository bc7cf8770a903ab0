import { getValueAtPath, readableBody, readLeniently } from '@pelmor/sdk';
import type { PluginContext } from '@pelmor/sdk/ui';
import { missingUrl, readGraphqlRequest } from '../shared/readGraphqlRequest';

/** A larger answer would stall the window while it is parsed. */
const LARGEST_INSPECTED = 5 * 1024 * 1024;

/** Builds a section's GraphQL request, and counts the errors in its answer. */
export function registerSending(context: PluginContext): void {
  context.onBuildRequest((request, section) => {
    try {
      const built = readGraphqlRequest(section.getJSON());
      if (!built) return request;
      const errorMessage = built.url ? undefined : missingUrl;
      return { ...request, ...built, protocolType: 'graphql', errorMessage };
    } catch (failure) {
      return { errorMessage: (failure as Error).message };
    }
  });
  context.pipeline.registerHook('post-processing', ({ requestState, responseState: response }) => {
    if (requestState.protocolType !== 'graphql' || response.bytesContent > LARGEST_INSPECTED) return;
    const errors = getValueAtPath(readLeniently(readableBody(response.body, response.contentType)), 'errors');
    if (!Array.isArray(errors) || errors.length === 0) return;
    const bodyProblem = errors.length === 1 ? '1 error' : `${errors.length} errors`;
    response.metadata = { ...response.metadata, bodyProblem };
  });
}
