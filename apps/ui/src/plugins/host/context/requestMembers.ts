import {
  buildHeadersWithCookies,
  createNewRequestObject,
  findNode,
  findNodes,
  getTable,
  parseAuthNode,
} from '@pelmor/engine';
import type { HistoryBuilders, RequestMembers } from '@pelmor/sdk/ui';
import { useActiveEnvironment, useEnvironments } from '../../../core/environment/hooks';
import { historyAdapterRegistry, historyBuilders } from '../../historyRegistries';
import { usePluginStore } from '../../usePluginStore';
import { addContribution } from './addContribution';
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
  function addHistoryBuilder(builder: HistoryBuilders): void {
    scope.register('a history builder', () => {
      historyBuilders.set(id, { ...historyBuilders.get(id), ...builder });
      return () => historyBuilders.delete(id);
    });
  }

  return {
    registerResponsePanelSection: (section) =>
      addContribution(
        scope,
        'responsePanelSections',
        usePluginStore.getState().addResponsePanelSection,
        section,
      ),
    registerHistoryAdapter(adapter) {
      scope.register('a history adapter', () => {
        historyAdapterRegistry.register(adapter);
        return () => historyAdapterRegistry.unregister(adapter.pluginId);
      });
    },
    helpers: { useActiveEnvironment, useEnvironments, requestUtils },
    history: {
      registerCurlBuilder: (buildCurl) => addHistoryBuilder({ buildCurl }),
      registerRenderer: (renderer) => addHistoryBuilder({ renderer }),
      registerPelmBuilder: (buildPelmFile) => addHistoryBuilder({ buildPelmFile }),
    },
  };
}
