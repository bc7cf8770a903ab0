import type { HistoryAdapter, HistoryBuilders } from '@pelmor/sdk/ui';

/** By plugin id. */
export const historyBuilders = new Map<string, HistoryBuilders>();

const adapters = new Map<string, HistoryAdapter>();

/** The plugins' adapters, in the order in which each id was first registered. */
export const historyAdapterRegistry = {
  register: (adapter: HistoryAdapter): void => void adapters.set(adapter.pluginId, adapter),
  unregister: (pluginId: string): void => void adapters.delete(pluginId),
  findForContext: (context: Parameters<HistoryAdapter['canHandle']>[0]) =>
    [...adapters.values()].find((adapter) => {
      try {
        return adapter.canHandle(context);
      } catch {
        return false;
      }
    }),
  get: (pluginId: string) => adapters.get(pluginId),
  clear: (): void => adapters.clear(),
};
