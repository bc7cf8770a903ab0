import type { PluginFactory, StreamHelpers } from '@pelmor/sdk/ui';
import { readWebSocketRequest } from '../shared/readWebSocketRequest';
import { connectWebSocket } from './connectWebSocket';

const plugin: PluginFactory = (context) => ({
  onload() {
    // It also owns the block.
    const streams = context.helpers.from<StreamHelpers>('pelmor-request-blocks');
    if (!streams) return;
    context.addPelmorSlashGroup({
      name: 'pelmor-websocket',
      title: 'WebSocket',
      commands: [
        {
          name: 'websocket',
          label: 'WebSocket Request',
          slash: '/websocket',
          aliases: ['websocket', 'ws', 'wss', 'socket'],
          iconName: 'Cable',
          singleton: true,
          compareKeys: ['socket-request'],
          action: (editor) =>
            context.blocks.insert(editor, {
              type: 'socket-request',
              content: [{ type: 'smethod', content: [{ type: 'text', text: 'WSS' }] }],
            }),
        },
      ],
    });
    context.onBuildRequest((request, section) => ({
      ...request,
      ...readWebSocketRequest(section.getJSON()),
    }));
    context.onProcessResponse((response) => {
      const { wsId } = response;
      if (!wsId) return;
      return streams.showStream(response, {
        title: 'WebSocket',
        connect: (stream) => connectWebSocket(wsId, stream, context.transport),
      });
    });
  },
});

export default plugin;
