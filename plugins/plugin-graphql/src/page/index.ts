/*
 * Puts the plugin together in the window when it loads. The context is provided first, because
 * modules such as the schema controls take it from `./pluginContext` and not as an argument.
 */
import type { PluginFactory } from '@pelmor/sdk/ui';
import { provideContext } from './pluginContext';
import { registerBlocks } from './registerBlocks';
import { registerSending } from './registerSending';
import { showSubscriptions } from './showSubscriptions';

const plugin: PluginFactory = (context) => ({
  onload() {
    provideContext(context);
    registerBlocks(context);
    registerSending(context);
    showSubscriptions(context);
    context.history.recordProtocol({
      protocolType: 'graphql',
      // Only a subscription has something to name as absent from the curl command.
      summarize: ({ operationType }) =>
        operationType === 'subscription' ? { notInCurl: ["the subscription's WebSocket"] } : {},
    });
  },
});

export default plugin;
