/*
 * Registers for a run the same hook before sending that the window uses.
 */
import type { RunnerPluginFactory } from '@pelmor/sdk';
import { fillBeforeSending } from '../shared/fillBeforeSending';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload: () => context.pipeline.registerHook('pre-send', fillBeforeSending),
});

export default createPlugin;
