import { maskerOf } from '@pelmor/sdk';
import type { PluginFactory } from '@pelmor/sdk/ui';
import { describeMcpFailure, readMcpAnswer } from '../shared/readMcpAnswer';
import { readMcpRequest } from '../shared/readMcpRequest';
import { registerBlocks } from './registerBlocks';
import { summarizeCall } from './summarizeCall';

const plugin: PluginFactory = (context) => ({
  onload() {
    registerBlocks(context);
    context.onBuildRequest((request, section) => ({ ...request, ...readMcpRequest(section.getJSON()) }));
    context.history.recordProtocol({ protocolType: 'mcp', summarize: summarizeCall });
    context.pipeline.registerHook('post-processing', ({ responseState: response }) => {
      if (response.protocol === 'mcp' && readMcpAnswer(response).result?.isError === true)
        response.metadata = { ...response.metadata, bodyProblem: 'Tool error' };
    });
    context.onProcessResponse(async (response) => {
      const failure = describeMcpFailure(response);
      if (!failure) return;
      const masked = maskerOf(response.requestMeta?.credentialNames).urlsIn(failure);
      await context.response.setError(await context.response.getCurrentTabId(), masked);
    });
  },
});

export default plugin;
