import type { PluginFactory } from '@pelmor/sdk/ui';
import { registerBlocks } from './blocks/registerBlocks';
import { provideContext } from './pluginContext';
import { registerSending } from './registerSending';

const plugin: PluginFactory = (context) => ({
  onload() {
    provideContext(context);
    registerBlocks(context);
    registerSending(context);
  },
});

export default plugin;
