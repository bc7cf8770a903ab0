import type { RunnerPluginFactory } from '@pelmor/sdk';
import { registerScriptHooks } from '../shared/registerScriptHooks';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    registerScriptHooks(context.pipeline, async (language, wrapper, payload, folder) =>
      (await import('@pelmor/sdk/node')).executeScript({ language, wrapper, payload, folder }),
    );
  },
});

export default createPlugin;
