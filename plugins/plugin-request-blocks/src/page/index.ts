import type { PluginFactory } from '@pelmor/sdk/ui';
import { registerBlocks } from './blocks/registerBlocks';
import { provideContext } from './pluginContext';
import { registerSending } from './registerSending';
import { closeStreams, registerStreams } from './stream/registerStreams';

const plugin: PluginFactory = (context) => ({
  onload() {
    provideContext(context);
    registerBlocks(context);
    registerSending(context);
    registerStreams(context);
  },
  onunload: closeStreams,
});

export default plugin;
