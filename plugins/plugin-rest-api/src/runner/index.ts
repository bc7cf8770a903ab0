import type { RunnerPluginFactory } from '@pelmor/sdk';
import { missingUrl, readRestRequest, requestContainers } from '../shared/readRestRequest';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    for (const type of requestContainers)
      context.registerRequestContainer({ type, methodType: 'method', urlType: 'url' });
    context.onBuildRequest((request, blocks) => {
      const built = readRestRequest({ type: 'doc', content: blocks });
      if (!built) return request;
      const errorMessage = built.url ? undefined : missingUrl;
      return Object.assign(request, built, { protocolType: 'rest' as const, errorMessage });
    });
  },
});

export default createPlugin;
