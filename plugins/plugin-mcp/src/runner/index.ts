/*
 * Lets the runner build MCP requests and judge their answers. The fields come from
 * `readMcpRequest`, and after an answer a hook adds a failed assertion if the tool reported an
 * error.
 */
import { getTable, type ReportEntry, type RunnerPluginFactory } from '@pelmor/sdk';
import { readMcpAnswer } from '../shared/readMcpAnswer';
import { readMcpRequest } from '../shared/readMcpRequest';

const createPlugin: RunnerPluginFactory = (context) => ({
  onload() {
    context.registerRequestContainer({ type: 'mcp-request', urlType: 'mcpurl', defaultMethod: 'MCP' });
    // Changes `request` in place. Without an MCP block the source is undefined, which
    // `Object.assign` skips.
    context.onBuildRequest((request, blocks) =>
      Object.assign(request, readMcpRequest({ type: 'doc', content: blocks })),
    );
    // Its status is 200, so the run would pass. A section that asserts on `isError` has expected it.
    context.pipeline.registerHook('post-processing', ({ editor, responseState: response }) => {
      if (response.protocol !== 'mcp' || readMcpAnswer(response).result?.isError !== true) return;
      // A key that mentions `isError` is enough, whatever its row expects.
      if (getTable('assertions-table', editor.getJSON()).some(({ key }) => key.includes('isError'))) return;
      const earlier = (response.metadata?.reportEntries ?? []) as ReportEntry[];
      const failure: ReportEntry = {
        type: 'assertion',
        passed: false,
        message: 'The tool reported an error',
      };
      response.metadata = { ...response.metadata, reportEntries: [...earlier, failure] };
    });
  },
});

export default createPlugin;
