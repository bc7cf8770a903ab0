import { findNode, textAttribute } from '@pelmor/sdk';
import type { PluginFactory, StreamHelpers } from '@pelmor/sdk/ui';
import { clientStreams, readGrpcRequest } from '../shared/readGrpcRequest';
import { connectGrpc } from './connectGrpc';
import { grpcCallBlock } from './grpcCallBlock';

const NO_METHOD =
  'The gRPC request has no method. Import a proto file in its gRPC Call block, and choose one.';

const plugin: PluginFactory = (context) => ({
  onload() {
    // It also owns the line with the address.
    const streams = context.helpers.from<StreamHelpers>('pelmor-request-blocks');
    const block = grpcCallBlock(context);
    context.blocks.register('gRPC', [streams ? block : { ...block, slash: undefined }]);
    if (!streams) return;

    context.onBuildRequest((request, section) => {
      const built = readGrpcRequest(section.getJSON());
      if (built?.url && !(built.grpc.protoFilePath && built.grpc.method)) return { errorMessage: NO_METHOD };
      return { ...request, ...built };
    });
    const drafts = new WeakMap<object, string>();
    context.pipeline.registerHook('post-processing', ({ editor, responseState: { requestMeta } }) => {
      if (requestMeta && clientStreams(requestMeta.callType))
        drafts.set(requestMeta, textAttribute(findNode(editor.getJSON(), 'grpc-call'), 'body'));
    });
    context.onProcessResponse((response) => {
      const { grpcId, requestMeta } = response;
      if (!grpcId || !requestMeta) return;
      return streams.showStream(response, {
        title: 'gRPC',
        draft: drafts.get(requestMeta),
        connect: (stream) => connectGrpc(grpcId, requestMeta, stream, context.transport),
      });
    });
  },
});

export default plugin;
