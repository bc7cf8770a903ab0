import type { PluginContext } from '@pelmor/sdk/ui';
import { missingUrl, readRestRequest } from '../shared/readRestRequest';

/** Adds the address and the body of a section's HTTP request. */
export function registerSending(context: PluginContext): void {
  context.onBuildRequest((request, section) => {
    const built = readRestRequest(section.getJSON());
    if (!built) return request;
    const { contentType = 'none', bodyParams = [], ...rest } = built;
    const errorMessage = built.url ? undefined : missingUrl;
    return {
      ...request,
      ...rest,
      content_type: contentType,
      body_params: bodyParams,
      protocolType: 'rest',
      errorMessage,
    };
  });
}
