import { useMutation, useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';

/** Every plugin, switched off ones too. */
export const useExtensions = () =>
  useQuery({
    queryKey: cacheKeys.extensions(),
    queryFn: () => bridge.extensions.getAll(),
    refetchInterval: false,
  });

export const useOpenExtensionDetails = () =>
  useMutation({
    mutationFn: bridge.extensions.openDetails,
    onSuccess: () => refresh(cacheKeys.panelTabs('main')),
  });
