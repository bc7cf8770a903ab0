import type { RunnerPluginFactory } from '@pelmor/sdk';
import { replaceReferences, runnerSources } from '@pelmor/sdk';
import { fillQuery, readGraphqlRequest } from '../shared/readGraphqlRequest';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    context.registerRequestContainer({ type: 'gqlquery', urlType: 'gqlurl', defaultMethod: 'POST' });
    context.onBuildRequest((request, blocks) => {
      const built = readGraphqlRequest({ type: 'doc', content: blocks });
      if (!built) return request;
      const errorMessage = built.url
        ? undefined
        : 'The GraphQL request has no URL. Write one above its query.';
      return { ...request, ...built, protocolType: 'graphql', errorMessage };
    });
    // After the hooks that set variables or make values up.
    context.pipeline.registerHook(
      'pre-send',
      ({ editor, requestState }) => {
        const { body, protocolType } = requestState;
        if (protocolType !== 'graphql' || typeof body !== 'string') return;
        const sources = runnerSources(editor, requestState);
        requestState.body = fillQuery(body, (text) => replaceReferences(text, sources));
      },
      200,
    );
  },
});

export default createPlugin;
