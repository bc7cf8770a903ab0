/*
 * Registers the window's hook for `pelmor run` too, without any block or command.
 */
import type { RunnerPluginFactory } from '@pelmor/sdk';
import { addRequestId } from './addRequestId';

const plugin: RunnerPluginFactory = ({ pipeline }) => ({
  onload: () => pipeline.registerHook('request-compilation', addRequestId),
});

export default plugin;
