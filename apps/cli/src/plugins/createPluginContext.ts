import { childrenOf, HookRegistry, RequestOrchestrator, replaceTemplateVariables } from '@pelmor/engine';
import { probeGrpcChannel, probeWebSocket } from '@pelmor/engine/node';
import type { RunnerPluginContext } from '@pelmor/sdk';
import { registerBlockSchema, registerRequestContainer } from './blockSchemas';

const ignore = () => {};

export type RunnerPrimitives = RunnerPluginContext['runnerPrimitives'];

export function createPluginContext(
  id: string,
  verbose: boolean,
  runnerPrimitives: RunnerPrimitives,
): RunnerPluginContext {
  return {
    pipeline: {
      registerHook: (stage, handler, priority = 100) =>
        HookRegistry.getInstance().registerHook(id, stage, handler, priority),
    },
    onBuildRequest: (handler) =>
      RequestOrchestrator.getInstance().onBuildRequest(
        async (request, section) => (await handler(request, childrenOf(section.getJSON()))) ?? request,
      ),
    registerRequestBuilder: (handler) =>
      RequestOrchestrator.getInstance().onBuildRequest(
        async (request, section) => (await handler(childrenOf(section.getJSON()))) ?? request,
      ),
    onProcessResponse: (handler) =>
      RequestOrchestrator.getInstance().onProcessResponse(id, (response, section, request) =>
        handler(response, childrenOf(section.getJSON()), request),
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
