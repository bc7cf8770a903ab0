import type { PluginFactory } from '@pelmor/sdk/ui';
import { registerSending } from './registerSending';

const plugin: PluginFactory = (context) => ({
  onload() {
    registerSending(context);
  },
});

export default plugin;
