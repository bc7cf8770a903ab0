import type { RunnerPluginFactory } from '@pelmor/sdk';
import { fillFakerReferences } from '../shared/fillFakerReferences';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    context.pipeline.registerHook('pre-send', async ({ requestState, cancel }) => {
      try {
        await fillFakerReferences(requestState);
      } catch (error) {
        cancel(error instanceof Error ? error.message : String(error));
      }
    });
  },
});

export default createPlugin;
