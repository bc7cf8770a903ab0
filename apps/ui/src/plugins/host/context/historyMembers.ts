/*
 * Builds the history part of a plugin's context: saving and reading entries, and registering the
 * adapter and builders that capture or export them. Registrations go through the scope together
 * with the function that undoes them, and the builders of one plugin share a single record under
 * its id. The capture and document modules are imported only when a member first needs them.
 */
import type { HistoryAdapter, HistoryBuilders, HistoryEntry, RequestMembers } from '@pelmor/sdk/ui';
import { finishBeforeClosing } from '../../../core/drafts/finishBeforeClosing';
import { loadCapture } from '../../../core/history/historyHooks';
import { extensionLogger } from '../../../core/log/Logger';
import { historyAdapterRegistry, historyBuilders } from '../../historyRegistries';
import type { PluginScope } from './PluginScope';

const loadBlockEntries = () => import('../../../core/history/capture/blockEntries');
const loadWriter = async () => (await import('../documentFormat')).documentFormat().write;

export function historyMembers(
  scope: PluginScope,
): Pick<RequestMembers, 'registerHistoryAdapter' | 'history'> {
  const { id } = scope;
  function addBuilder(builder: HistoryBuilders): void {
    scope.register('a history builder', () => {
      // Merges with what the plugin gave before: `buildCurl` followed by `renderer` leaves both in
      // the record, while a repeated key keeps the later value.
      historyBuilders.set(id, { ...historyBuilders.get(id), ...builder });
      return () => historyBuilders.delete(id);
    });
  }
  function registerHistoryAdapter(adapter: HistoryAdapter): void {
    extensionLogger.info(`Plugin "${id}" registering history adapter`);
    scope.register('a history adapter', () => {
      historyAdapterRegistry.register(adapter);
      return () => historyAdapterRegistry.unregister(adapter.pluginId);
    });
  }

  return {
    registerHistoryAdapter,
    history: {
      // The promise handed over covers the import as well as the save, so an entry counts as
      // pending even while the capture module is still loading.
      save: (entry, filePath) =>
        finishBeforeClosing(
          loadCapture().then(({ savePluginEntry }) => savePluginEntry(id, entry, filePath)),
        ),
      readAll: async () => (await loadCapture()).readForPlugin(),
      recordProtocol(protocol) {
        // One function serves both the adapter and the `buildPelmFile` builder, so the two routes
        // give the same output for an entry.
        const exportToPelm = async (entry: HistoryEntry) =>
          (await loadBlockEntries()).writeEntry(entry, protocol, await loadWriter());
        registerHistoryAdapter({
          pluginId: id,
          canHandle: ({ requestState }) => requestState.protocolType === protocol.protocolType,
          captureEntry: async (context) =>
            (await loadBlockEntries()).captureBlocks(context, protocol, await loadWriter()),
          exportToPelm,
        });
        addBuilder({ buildPelmFile: exportToPelm });
      },
      registerCurlBuilder: (buildCurl) => addBuilder({ buildCurl }),
      registerRenderer: (renderer) => addBuilder({ renderer }),
      registerPelmBuilder: (buildPelmFile) => addBuilder({ buildPelmFile }),
    },
  };
}
