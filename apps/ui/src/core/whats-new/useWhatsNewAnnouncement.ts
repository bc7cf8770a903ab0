/*
 * Reads the version and the settings, has the announcement decided and shares the result with the
 * components. The announcement lives in a store of this module, while `useWhatsNewStore` only
 * learns whether there is one, for the button's dot. Acknowledging clears both and saves the
 * version that `decide` has put into the store.
 */
import { useEffect } from 'react';
import { create } from 'zustand';
import { bridge } from '../bridge';
import { decideAnnouncement, stripPrereleaseSuffix, type WhatsNewState } from './decideAnnouncement';
import { useWhatsNewStore } from './useWhatsNewStore';
import { type WhatsNewRelease, whatsNewReleases } from './whatsNewReleases';

const useAnnouncement = create<{ announcement: WhatsNewRelease[] | null; baseVersion: string }>()(() => ({
  announcement: null,
  baseVersion: '',
}));
/**
 * Belongs to the module, so it outlives unmounting. It is set without waiting for `decide`, so a
 * second mount can't start another run, and a failed one isn't repeated before the page reloads.
 */
let hasDecided = false;

/** Should it fail, the next start only announces again. */
const saveWhatsNewState = (ui: WhatsNewState): void => void bridge.userSettings.set({ ui }).catch(() => {});

/**
 * The one place that changes the announcement, which keeps the dot in step with it.
 */
function announce(announcement: WhatsNewRelease[] | null): void {
  useAnnouncement.setState({ announcement });
  useWhatsNewStore.getState().setHasUnseen(announcement !== null);
}

async function decide(): Promise<void> {
  const [version, { ui }] = await Promise.all([bridge.getVersion(), bridge.userSettings.get()]);
  if (!version) return;
  const baseVersion = stripPrereleaseSuffix(version);
  // Stored even if nothing gets announced, because closing a dialog opened from the button
  // acknowledges too and needs the version.
  useAnnouncement.setState({ baseVersion });
  const { announced, save } = decideAnnouncement(ui ?? {}, baseVersion, whatsNewReleases);
  if (save) saveWhatsNewState(save);
  if (announced.length > 0) announce(announced);
}

function acknowledge(): void {
  announce(null);
  const { baseVersion } = useAnnouncement.getState();
  // Without a known version there is nothing to record, so the settings stay as they are.
  if (baseVersion) saveWhatsNewState({ last_seen_version: baseVersion, show_whats_new_after_update: false });
}

/** Decides once in the life of the page, however often its caller mounts. */
export function useWhatsNewAnnouncement() {
  useEffect(() => {
    if (!hasDecided) decide().catch(() => {});
    hasDecided = true;
  }, []);
  return { ...useAnnouncement(), acknowledge };
}
