import { useQuery } from '@tanstack/react-query';
import { create } from 'zustand';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { useCoreEvent } from '../events/useCoreEvent';
import { saveSettingsNow } from '../settings/settingsStore';

/** The shells of this machine, and which one new terminals start. */
export function useTerminalShells(enabled = true) {
  useCoreEvent('settings:changed', () => void refresh(cacheKeys.terminalShells()));
  return useQuery({
    queryKey: cacheKeys.terminalShells(),
    queryFn: () => bridge.terminal.listShells(),
    enabled,
    staleTime: Number.POSITIVE_INFINITY,
  });
}

export const setDefaultShell = (shellId: string) => saveSettingsNow({ terminal: { default_shell: shellId } });

/** By tab id: the shell that ran there when its view attached. */
export const useAttachedShells = create<Record<string, string>>()(() => ({}));
