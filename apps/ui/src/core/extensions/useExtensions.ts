import { useMutation, useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';

export const extensionsQuery = {
  queryKey: cacheKeys.extensions(),
  queryFn: () => bridge.extensions.getAll(),
  refetchInterval: false,
} as const;

/** Every plugin, switched off ones too. */
export const useExtensions = () => useQuery(extensionsQuery);

// The core announces these two changes to every window, which then reads the list again and reloads its plugins.
export const useSetExtensionEnabled = () =>
  useMutation({
    mutationFn: ({ extensionId, enabled }: { extensionId: string; enabled: boolean }) =>
      bridge.extensions.setEnabled(extensionId, enabled),
  });

export const useUninstallExtension = () =>
  useMutation({ mutationFn: (id: string) => bridge.extensions.uninstall(id) });

export const useOpenExtensionDetails = () =>
  useMutation({
    mutationFn: bridge.extensions.openDetails,
    onSuccess: () => refresh(cacheKeys.panelTabs('main')),
  });
