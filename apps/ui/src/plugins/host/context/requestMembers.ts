import {
  buildHeadersWithCookies,
  createNewRequestObject,
  findNode,
  findNodes,
  getTable,
  parseAuthNode,
} from '@pelmor/engine';
import type { RequestMembers } from '@pelmor/sdk/ui';
import { bridge } from '../../../core/bridge';
import { ForeignHtml } from '../../../core/elements/ForeignHtml';
import { useActiveEnvironment, useEnvironments, usePelmVariableData } from '../../../core/environment/hooks';
import { hookRegistry } from '../../../core/request-engine/pipeline';
import { openPelmorTab, responseMembers } from '../../../core/request-engine/pluginResponses';
import { requestOrchestrator } from '../../../core/request-engine/requestOrchestrator';
import { useParentResponseDoc, useResponseBodyHeight } from '../../../core/request-engine/responseHooks';
import { useSendRestRequest } from '../../../core/request-engine/useSendRestRequest';
import { usePluginStore } from '../../usePluginStore';
import { addContribution } from './addContribution';
import { historyMembers } from './historyMembers';
import type { PluginScope } from './PluginScope';

export const requestUtils = {
  getTable,
  parseAuthNode,
  buildHeadersWithCookies,
  findNode,
  findNodes,
  createNewRequestObject,
};

export function requestMembers(scope: PluginScope): RequestMembers {
  const { id } = scope;
  // Also those that it registers under its id through the module map.
  scope.register('its hooks', () => () => hookRegistry.unregisterExtension(id));

  return {
    onBuildRequest: (handler) =>
      void scope.register('a request handler', () => requestOrchestrator.registerRequestHandler(handler)),
    onProcessResponse: (handler) =>
      void scope.register('a response handler', () => requestOrchestrator.registerResponseHandler(handler)),
    registerResponseSection: (section) =>
      void scope.register('a response section', () => requestOrchestrator.registerResponseSection(section)),
    openPelmorTab,
    sendQuietly: async (...given) =>
      (await import('../../../core/request-engine/run/sendQuietly')).sendQuietly(...given),
    response: { ...responseMembers },
    transport: bridge.request,
    pipeline: {
      async registerHook(stage, handler, priority) {
        scope.register(`a hook of "${stage}"`, () => {
          hookRegistry.registerHook(id, stage, handler, priority);
          return () => hookRegistry.unregisterExtension(id);
        });
      },
      unregister: async () => hookRegistry.unregisterExtension(id),
    },
    ui: {
      hooks: { useSendRestRequest, useParentResponseDoc, useResponseBodyHeight },
      components: { ForeignHtml },
    },
    registerResponsePanelSection: (section) =>
      addContribution(
        scope,
        'responsePanelSections',
        usePluginStore.getState().addResponsePanelSection,
        section,
      ),
    ...historyMembers(scope),
    helpers: {
      useActiveEnvironment,
      useEnvironments,
      useRuntimeVariables: usePelmVariableData,
      requestUtils,
    },
  };
}
