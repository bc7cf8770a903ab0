/*
 * Connects MCP requests to the page: registers their blocks, merges the fields read from a section
 * into its request, and tells the history how to show a call. An answer whose result has `isError`
 * set to true is marked as a tool error.
 */
import type { PluginFactory } from '@pelmor/sdk/ui';
import { readMcpAnswer } from '../shared/readMcpAnswer';
import { readMcpRequest } from '../shared/readMcpRequest';
import { registerBlocks } from './registerBlocks';
import { summarizeCall } from './summarizeCall';

const plugin: PluginFactory = (context) => ({
  onload() {
    registerBlocks(context);
    // For a section without an MCP block this spreads undefined, which adds nothing.
    context.onBuildRequest((request, section) => ({ ...request, ...readMcpRequest(section.getJSON()) }));
    context.history.recordProtocol({ protocolType: 'mcp', summarize: summarizeCall });
    context.pipeline.registerHook('post-processing', ({ responseState: response }) => {
      if (response.protocol === 'mcp' && readMcpAnswer(response).result?.isError === true)
        response.metadata = { ...response.metadata, bodyProblem: 'Tool error' };
    });
  },
});

export default plugin;
