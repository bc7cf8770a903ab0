import type { PluginFactory } from '@pelmor/sdk/ui';

const plugin: PluginFactory = () => ({
  onload() {},
});

export default plugin;
