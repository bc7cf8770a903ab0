// The core announces each change to every window, which then reads the list again and reloads its plugins.
import type { ExtensionRecord } from '@pelmor/contract';
import { useMutation, useQuery } from '@tanstack/react-query';
import { toast } from 'sonner';
import { usePluginStore } from '../../plugins/usePluginStore';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { refresh } from '../cache/refresh';
import { showFailure } from '../elements/showFailure';
import { markGettingStartedStep } from '../getting-started/useGettingStartedStore';

/**
 * One object for hook and cache, so whoever passes it to React Query shares the key that
 * refetchExtensions writes to. Setting refetchInterval to false also overrules a polling default
 * of the client.
 */
export const extensionsQuery = {
  queryKey: cacheKeys.extensions(),
  queryFn: () => bridge.extensions.getAll(),
  refetchInterval: false,
} as const;

/** Every plugin, switched off ones too, and those that the registry offers. */
export const useExtensions = () => useQuery(extensionsQuery);

/**
 * Reads what is cached at this moment, without a request and without subscribing. An empty array
 * can mean no plugins or a list that was not fetched yet.
 */
export const cachedExtensions = () =>
  getQueryClient().getQueryData<ExtensionRecord[]>(cacheKeys.extensions()) ?? [];

/**
 * Writes the new list under the key that useExtensions watches, so mounted screens redraw before
 * the caller goes on. If the core rejects, the cached list stays as it was.
 */
export async function refetchExtensions(): Promise<ExtensionRecord[]> {
  // Asked directly, since the core's announcement may cancel a refetch that is waited for.
  const list = await bridge.extensions.getAll();
  getQueryClient().setQueryData(cacheKeys.extensions(), list);
  return list;
}

/** The card and the details page show the progress, also when they were drawn anew meanwhile. */
export async function whileInstalling<Result>(ids: string[], task: () => Promise<Result>): Promise<Result> {
  const { setInstallingPlugin } = usePluginStore.getState();
  // Marked before the task starts, so the progress shows from the first moment.
  for (const id of ids) setInstallingPlugin(id, true);
  try {
    const result = await task();
    // The list is renewed while the marks still stand; cleared earlier, a card would briefly show
    // its old state without progress. If the task rejects, this is skipped and its error reaches
    // the caller.
    await refetchExtensions();
    return result;
  } finally {
    // Runs after a failure too, or the progress would never end.
    for (const id of ids) setInstallingPlugin(id, false);
  }
}

/**
 * The fallback also replaces an empty message, which ?? would let through.
 */
const showMessageOr = (fallback: string) => (failure: Error) => void toast.error(failure.message || fallback);

export const useInstallExtension = () =>
  useMutation({
    // The record is sent with the newest version as its version: 1.2.0 with latestVersion 1.3.0
    // asks for 1.3.0, and without a latestVersion for 1.2.0.
    mutationFn: ({ latestVersion, ...record }: ExtensionRecord) =>
      whileInstalling([record.id], () =>
        bridge.extensions.install({ ...record, version: latestVersion ?? record.version }),
      ),
    onError: showMessageOr('Failed to install extension'),
  });

export const useInstallExtensionFromZip = () =>
  useMutation({
    // Not wrapped in whileInstalling, which needs ids before the task starts; here none is given.
    mutationFn: () => bridge.extensions.installFromZip(),
    onError: showMessageOr('Failed to install extension from zip'),
  });

export const updateExtension = (id: string) => whileInstalling([id], () => bridge.extensions.update(id));

export const useUpdateExtension = () =>
  useMutation({
    mutationFn: updateExtension,
    onError: ({ message }) => void toast.error(`Update failed: ${message}`),
  });

export const useSetExtensionEnabled = () =>
  useMutation({
    mutationFn: ({ extensionId, enabled }: { extensionId: string; enabled: boolean }) =>
      bridge.extensions.setEnabled(extensionId, enabled),
    // Only switching on counts as a getting-started step.
    onSuccess: (_, { enabled }) => enabled && markGettingStartedStep('pluginActions'),
    onError: (failure: Error, { enabled }) =>
      showFailure(`Failed to ${enabled ? 'enable' : 'disable'} plugin.`)(failure),
  });

export const useUninstallExtension = () =>
  useMutation({
    mutationFn: (id: string) => bridge.extensions.uninstall(id),
    onSuccess: () => markGettingStartedStep('pluginActions'),
    onError: (failure: Error) => showFailure('Failed to uninstall plugin.')(failure),
  });

export const useOpenExtensionDetails = () =>
  useMutation({
    mutationFn: (record: ExtensionRecord) => bridge.extensions.openDetails(record),
    // Only the tabs of the main panel are read again.
    onSuccess: () => refresh(cacheKeys.panelTabs('main')),
    onError: showFailure('The plugin could not be shown.'),
  });
