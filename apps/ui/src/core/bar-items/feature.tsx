/*
 * Lists what stands in the title bar and the status bar, as rows that pair a slot and an order
 * with a component. Two small views live here; the others are imported. The plugin rows wrap their
 * component in an arrow function to fix the side. These functions are made once with the array, so
 * their identity is stable and React doesn't remount the items on a new render.
 */
import { productLinks } from '@pelmor/contract';
import { CodeXml, MessageCircle, ScrollText } from 'lucide-react';
import type { ReactNode } from 'react';
import { bridge } from '../bridge';
import { runNamed } from '../commands/commands';
import type { Feature } from '../feature/Feature';
import { StatusButton } from '../layout/StatusButton';
import { useSettingsStore } from '../settings/settingsStore';
import { MetricsReadout } from './MetricsReadout';
import { ProjectLockToggle } from './ProjectLockToggle';
import { PluginStatusBarItems, PluginTitleBarItems } from './pluginItems';
import { VersionButton } from './VersionButton';

/**
 * Shown only when the developer setting is on. Comparing with true also covers settings that are
 * not loaded yet and a missing developer section: both give false, which React renders as nothing.
 */
function SystemLogButton(): ReactNode {
  const isOn = useSettingsStore(({ settings }) => settings?.developer?.system_log === true);
  return (
    isOn && (
      <StatusButton
        tip="System Log"
        icon={<ScrollText size={13} />}
        onClick={() => runNamed('showSystemLogs')}
      />
    )
  );
}

/**
 * Both links go through the bridge, so they are opened outside this window and not navigated to in
 * it.
 */
function CommunityLinks(): ReactNode {
  return (
    <>
      <StatusButton
        tip="Visit GitHub"
        icon={<CodeXml size={14} />}
        onClick={() => bridge.openExternal(productLinks.repository)}
      />
      <StatusButton
        tip="Join Discord"
        icon={<MessageCircle size={14} />}
        onClick={() => bridge.openExternal(productLinks.chat)}
      />
    </>
  );
}

/** The entries of both bars that belong to no larger feature. */
export const barItemsFeature = {
  items: [
    { slot: 'titleBarLeft', order: 100, View: () => <PluginTitleBarItems side="left" /> },
    { slot: 'titleBarRight', View: () => <PluginTitleBarItems side="right" /> },
    { slot: 'statusBarLeft', order: 100, View: () => <PluginStatusBarItems side="left" /> },
    { slot: 'statusBarRight', View: () => <PluginStatusBarItems side="right" /> },
    { slot: 'statusBarRight', order: 10, View: ProjectLockToggle },
    { slot: 'statusBarRight', order: 30, View: MetricsReadout },
    { slot: 'statusBarRight', order: 40, View: SystemLogButton },
    { slot: 'statusBarRight', order: 50, View: VersionButton },
    { slot: 'statusBarRight', order: 60, View: CommunityLinks },
  ],
} satisfies Feature;
