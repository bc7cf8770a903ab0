import { cachedPanelTabs } from '../cache/cachedTabs';
import { useSettingsStore } from '../settings/settingsStore';
import { closeTab } from '../tabs/panelTabs';

/** The system log's tab goes when the log is switched off. */
export function closeLogsWhenOff(): void {
  useSettingsStore.subscribe(({ settings }, before) => {
    if (!before.settings?.developer?.system_log || settings?.developer?.system_log) return;
    const logs = cachedPanelTabs('main').tabs.find(({ type }) => type === 'logs');
    if (logs) void closeTab({ panelId: 'main', tabId: logs.id });
  });
}
