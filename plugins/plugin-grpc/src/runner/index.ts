import type { RunnerPluginFactory } from '@pelmor/sdk';
import { readGrpcRequest } from '../shared/readGrpcRequest';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    context.registerRequestContainer({
      type: 'socket-request',
      methodType: 'smethod',
      urlType: 'surl',
    });
    context.onBuildRequest((request, blocks) =>
      Object.assign(request, readGrpcRequest({ type: 'doc', content: blocks })),
    );
  },
});

export default createPlugin;
