import type { RunnerPluginFactory } from '@pelmor/sdk';
import { missingUrl, readGraphqlRequest } from '../shared/readGraphqlRequest';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    context.registerRequestContainer({ type: 'gqlquery', urlType: 'gqlurl', defaultMethod: 'POST' });
    context.onBuildRequest((request, blocks) => {
      const built = readGraphqlRequest({ type: 'doc', content: blocks });
      if (!built) return request;
      const errorMessage = built.url ? undefined : missingUrl;
      return { ...request, ...built, protocolType: 'graphql', errorMessage };
    });
  },
});

export default createPlugin;
