import type { PluginFactory } from '@pelmor/sdk/ui';
import { registerBlocks } from './blocks/registerBlocks';
import { convertCurl } from './curl/convertCurl';
import { registerCurl } from './curl/registerCurl';
import { registerSending } from './registerSending';

const plugin: PluginFactory = (context) => ({
  onload() {
    registerBlocks(context);
    registerSending(context);
    registerCurl(context);
    context.history.recordProtocol({
      protocolType: 'rest',
      blocksOfCurl: (curl) => convertCurl(curl, context.blocks.table)?.requests[0],
    });
  },
});

export default plugin;
