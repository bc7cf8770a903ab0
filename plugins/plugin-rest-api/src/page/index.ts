import type { PluginFactory } from '@pelmor/sdk/ui';
import { registerBlocks } from './blocks/registerBlocks';
import { registerSending } from './registerSending';

const plugin: PluginFactory = (context) => ({
  onload() {
    registerBlocks(context);
    registerSending(context);
  },
});

export default plugin;
