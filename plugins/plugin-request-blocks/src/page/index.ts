import type { PluginFactory } from '@pelmor/sdk/ui';
import { provideContext } from './pluginContext';
import { registerSending } from './registerSending';

const plugin: PluginFactory = (context) => ({
  onload() {
    provideContext(context);
    registerSending(context);
  },
});

export default plugin;
