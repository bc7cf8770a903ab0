import type { RunnerPluginFactory } from '@pelmor/sdk';
import { readWebSocketRequest } from '../shared/readWebSocketRequest';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    context.registerRequestContainer({
      type: 'socket-request',
      methodType: 'smethod',
      urlType: 'surl',
    });
    context.onBuildRequest((request, blocks) =>
      Object.assign(request, readWebSocketRequest({ type: 'doc', content: blocks })),
    );
  },
});

export default createPlugin;
