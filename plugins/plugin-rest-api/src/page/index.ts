import type { PluginFactory } from '@pelmor/sdk/ui';
import { registerBlocks } from './blocks/registerBlocks';
import { registerCurl } from './curl/registerCurl';
import { registerSending } from './registerSending';

const plugin: PluginFactory = (context) => ({
  onload() {
    registerBlocks(context);
    registerSending(context);
    registerCurl(context);
  },
});

export default plugin;
