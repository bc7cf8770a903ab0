/*
 * Registers the request blocks and their field nodes in one call, then tells the outline how to
 * read a socket line. The names `smethod` and `surl` tie this together: the line's content, the
 * field nodes and the outline entries must use the same ones.
 */
import type { BlockDefinition, PluginContext } from '@pelmor/sdk/ui';
import { authBlock } from './authBlock';
import { recordedResponseBlock } from './recordedResponseBlock';
import { tableBlocks } from './tableBlocks';

export function registerBlocks(context: PluginContext): void {
  const kit = context.blocks;
  // The plugins of these protocols insert it.
  const socketRequest: BlockDefinition = {
    node: kit.lineNode('socket-request', 'smethod surl'),
    label: 'Socket Request',
    icon: 'Cable',
    help: {
      text: ['The protocol and the address of a WebSocket or gRPC server.'],
      example: 'WSS {{host}}/feed',
    },
    outline: { transparent: true },
  };
  kit.register(
    'Request blocks',
    [...tableBlocks(kit), authBlock(kit), socketRequest, recordedResponseBlock(kit)],
    [
      kit.fieldNode('smethod', { role: 'method', hint: 'WSS', choices: ['WS', 'WSS', 'GRPC', 'GRPCS'] }),
      kit.fieldNode('surl', { role: 'address', hint: 'host:port/path' }),
    ],
  );
  // The method goes to the outline in capitals, so `wss` reads `WSS` there; the address is passed
  // on as written.
  context.registerBlockOutlineMeta({
    smethod: { asSectionField: (_, text) => ({ field: 'methodText', value: text.toUpperCase() }) },
    surl: { asSectionField: (_, value) => ({ field: 'urlText', value }) },
  });
}
