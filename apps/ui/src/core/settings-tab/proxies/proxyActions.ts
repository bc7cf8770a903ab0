/*
 * Changes the stored proxy list and the choice of the active proxy. Each action saves just the
 * proxy fields it changes and returns the pending save, so the caller can report a failure.
 */
import { defaultSettings, type ProxyEntry } from '@pelmor/contract';
import { saveSettingsNow, useSettingsStore } from '../../settings/settingsStore';

const NONE_ACTIVE = { enabled: false, activeProxyId: undefined };

/** Read at the moment of a change: another window may have changed the list while a dialog was open. */
const stored = () => (useSettingsStore.getState().settings ?? defaultSettings).proxy;

export function saveProxy(entry: ProxyEntry) {
  const { proxies } = stored();
  // A known id is replaced in its place; an unknown one gives -1 and is appended.
  const index = proxies.findIndex(({ id }) => id === entry.id);
  return saveSettingsNow({
    proxy: { proxies: index < 0 ? [...proxies, entry] : proxies.with(index, entry) },
  });
}

export const setProxyActive = (id: string, isActive: boolean) =>
  saveSettingsNow({ proxy: isActive ? { enabled: true, activeProxyId: id } : NONE_ACTIVE });

export function deleteProxy(id: string) {
  const { proxies, activeProxyId } = stored();
  // Spreading `false` adds nothing, so deleting an inactive proxy leaves the active one alone.
  return saveSettingsNow({
    proxy: { proxies: proxies.filter((entry) => entry.id !== id), ...(id === activeProxyId && NONE_ACTIVE) },
  });
}
