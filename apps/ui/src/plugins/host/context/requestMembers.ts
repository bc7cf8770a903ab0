/*
 * Builds the request part of a plugin's context: handlers that build requests or process
 * responses, pipeline hooks, sending, response sections and history. Registrations run inside
 * `scope.register`, whose callback returns what undoes them. Pipeline hooks are removed by plugin
 * id, and one such removal is recorded as soon as the context is created, before the plugin
 * registers anything.
 */
import {
  buildHeadersWithCookies,
  createNewRequestObject,
  describePluginFailure,
  findNode,
  findNodes,
  getTable,
  parseAuthNode,
} from '@pelmor/engine';
import type { PageRequest, PageRequestHandler, RequestMembers } from '@pelmor/sdk/ui';
import { bridge } from '../../../core/bridge';
import { ForeignHtml } from '../../../core/elements/ForeignHtml';
import { ForeignPicture } from '../../../core/elements/ForeignPicture';
import { useActiveEnvironment, useEnvironments, usePelmVariableData } from '../../../core/environment/hooks';
import { hookRegistry } from '../../../core/request-engine/pipeline';
import { responseMembersOf } from '../../../core/request-engine/pluginResponses';
import { requestOrchestrator } from '../../../core/request-engine/requestOrchestrator';
import { useParentResponseDoc, useResponseBodyHeight } from '../../../core/request-engine/responseHooks';
import { RequestProblem } from '../../../core/request-engine/run/errors';
import { useSendRestRequest } from '../../../core/request-engine/useSendRestRequest';
import { usePluginStore } from '../../usePluginStore';
import { addContribution } from './addContribution';
import { historyMembers } from './historyMembers';
import type { PluginScope } from './PluginScope';

/**
 * Plugins reach these engine functions as `helpers.requestUtils`, so renaming or removing a key
 * breaks the plugins that call it.
 */
export const requestUtils = {
  getTable,
  parseAuthNode,
  buildHeadersWithCookies,
  findNode,
  findNodes,
  createNewRequestObject,
};

/** A handler without a result would lose what others have built, and one that fails stops every request. */
const namingPlugin =
  (id: string, build: PageRequestHandler): PageRequestHandler =>
  async (...given) => {
    try {
      // Undefined is admitted in the type because a plugin can return nothing at run time,
      // whatever its declared signature says.
      const request: PageRequest | undefined = await build(...given);
      // Thrown inside the `try` on purpose: a missing result then takes the same route as an error
      // of the handler itself and reaches the user as a `RequestProblem` made with the plugin's
      // id.
      if (!request) throw new Error('Its onBuildRequest handler returned no request.');
      return request;
    } catch (failure) {
      throw new RequestProblem(describePluginFailure(id, 'building the request', failure));
    }
  };

export function requestMembers(scope: PluginScope): RequestMembers {
  const { id, options } = scope;
  // Also those that it registers under its id through the module map.
  scope.register('its hooks', () => () => hookRegistry.unregisterExtension(id));

  return {
    // `void` drops what `register` returns, so the plugin gets no handle and the removal stays
    // with the scope.
    onBuildRequest: (handler) =>
      void scope.register('a request handler', () =>
        // Ours say themselves what is wrong with a document.
        requestOrchestrator.registerRequestHandler(options.isCore ? handler : namingPlugin(id, handler), id),
      ),
    onProcessResponse: (handler) =>
      void scope.register('a response handler', () =>
        requestOrchestrator.registerResponseHandler(handler, id),
      ),
    registerResponseSection: (section) =>
      void scope.register('a response section', () => requestOrchestrator.registerResponseSection(section)),
    ...responseMembersOf(id),
    sendQuietly: async (...given) =>
      (await import('../../../core/request-engine/run/sendQuietly')).sendQuietly(...given),
    transport: bridge.request,
    pipeline: {
      // Being async, it turns an error during registration into a rejected promise instead of a
      // throw.
      async registerHook(stage, handler, priority) {
        scope.register(`a hook of "${stage}"`, () => {
          hookRegistry.registerHook(id, stage, handler, priority);
          // The registry receives only the id and cannot single out this stage or handler.
          return () => hookRegistry.unregisterExtension(id);
        });
      },
      // The undo functions already held by the scope stay there and run later, so
      // `unregisterExtension` has to accept an id that has no hooks left.
      unregister: async () => hookRegistry.unregisterExtension(id),
    },
    ui: {
      hooks: { useSendRestRequest, useParentResponseDoc, useResponseBodyHeight },
      components: { ForeignHtml, ForeignPicture },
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
