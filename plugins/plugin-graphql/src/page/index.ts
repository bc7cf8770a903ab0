import type { PluginFactory } from '@pelmor/sdk/ui';
import { provideContext } from './pluginContext';
import { registerBlocks } from './registerBlocks';
import { registerSending } from './registerSending';

const plugin: PluginFactory = (context) => ({
  onload() {
    provideContext(context);
    registerBlocks(context);
    registerSending(context);
  },
});

export default plugin;
