/*
 * Starts the plugin: `onload` hands out the context first, as the panels take theirs from
 * `pluginContext`, then registers blocks, sending and streams, and unloading closes the streams.
 */
import type { PluginFactory } from '@pelmor/sdk/ui';
import { registerBlocks } from './blocks/registerBlocks';
import { provideContext } from './pluginContext';
import { registerSending } from './registerSending';
import { closeStreamsOf } from './stream/connections';
import { registerStreams } from './stream/registerStreams';

const plugin: PluginFactory = (context) => ({
  onload() {
    provideContext(context);
    registerBlocks(context);
    registerSending(context);
    registerStreams(context);
  },
  onunload: closeStreamsOf,
});

export default plugin;
