import {
  childrenOf,
  describePluginFailure,
  HookRegistry,
  RequestOrchestrator,
  replaceTemplateVariables,
} from '@pelmor/engine';
import { probeGrpcChannel, probeWebSocket } from '@pelmor/engine/node';
import type { RunnerPluginContext } from '@pelmor/sdk';
import { registerBlockSchema, registerRequestContainer } from './blockSchemas';
import { callPlugin } from './callPlugin';

const ignore = () => {};

export type RunnerPrimitives = RunnerPluginContext['runnerPrimitives'];

/** Our own parts, which are shipped, have limits of their own and say themselves what is wrong with a document. */
export function createPluginContext(
  id: string,
  isShipped: boolean,
  verbose: boolean,
  runnerPrimitives: RunnerPrimitives,
): RunnerPluginContext {
  const call = <Value>(work: () => Value | Promise<Value>) =>
    isShipped ? work() : callPlugin(id, 'answer', work);
  const orchestrator = RequestOrchestrator.getInstance();
  const onBuildRequest = (build: Parameters<RunnerPluginContext['onBuildRequest']>[0]) =>
    orchestrator.onBuildRequest(async (request, section) => {
      try {
        return (await call(() => build(request, childrenOf(section.getJSON())))) ?? request;
      } catch (error) {
        throw isShipped ? error : new Error(describePluginFailure(id, 'building the request', error));
      }
    });
  return {
    pipeline: {
      registerHook: (stage, handler, priority = 100) =>
        HookRegistry.getInstance().registerHook(
          id,
          stage,
          (context: Parameters<typeof handler>[0]) => call(() => handler(context)),
          priority,
        ),
    },
    onBuildRequest,
    registerRequestBuilder: (build) => onBuildRequest((_request, blocks) => build(blocks)),
    onProcessResponse: (handler) =>
      orchestrator.onProcessResponse(id, (response, section, request) =>
        call(() => handler(response, childrenOf(section.getJSON()), request)),
      ),
    registerBlockSchema,
    protocols: {
      executeWebSocket: probeWebSocket,
      executeGrpc: ({ url, ...request }, values = {}) =>
        probeGrpcChannel({ ...request, url: replaceTemplateVariables(url, values) }),
    },
    verbose,
    runnerPrimitives,
    report: { add: ignore, getEntries: () => [] },
    registerPelmorExtension: ignore,
    registerCodeEditorExtension: ignore,
    registerLinkableNodeTypes: ignore,
    registerNodeDisplayNames: ignore,
    registerSidebarTab: ignore,
    addPelmorSlashGroup: ignore,
    exposeHelpers: ignore,
    paste: { registerBlockOwner: ignore },
    project: { openFile: ignore },
    registerRequestContainer,
    registerToolProvider: ignore,
    registerMcpToolCapabilityProvider: ignore,
  };
}
