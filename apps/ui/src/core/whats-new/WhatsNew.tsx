/*
 * Chooses between the dialog, the card and nothing. A change of the store's `openSignal` opens the
 * dialog with all releases, while expanding the card opens it with the announced ones only.
 * Closing the dialog acknowledges the announcement either way, so the card doesn't come back
 * afterwards.
 */
import { preloadable } from '@pelmor/sdk/ui';
import { type ReactNode, useEffect, useState } from 'react';
import { useWhatsNewAnnouncement } from './useWhatsNewAnnouncement';
import { useWhatsNewStore } from './useWhatsNewStore';
import { type WhatsNewRelease, whatsNewReleases } from './whatsNewReleases';

const WhatsNewModal = preloadable(async () => ({ default: (await import('./WhatsNewModal')).WhatsNewModal }));
const WhatsNewSpotlight = preloadable(async () => ({
  default: (await import('./WhatsNewSpotlight')).WhatsNewSpotlight,
}));

/** The card after an update, and the dialog that it and the title bar's button open. */
export function WhatsNew(): ReactNode {
  const { announcement, acknowledge } = useWhatsNewAnnouncement();
  const onboardingActive = useWhatsNewStore((store) => store.onboardingActive);
  // Null while the dialog is closed; otherwise the releases it lists.
  const [shown, setShown] = useState<WhatsNewRelease[] | null>(null);
  // A subscription sees changes only, so mounting with an `openSignal` already above 0 opens
  // nothing.
  useEffect(
    () =>
      useWhatsNewStore.subscribe(
        (now, before) => now.openSignal !== before.openSignal && setShown(whatsNewReleases),
      ),
    [],
  );
  const close = () => {
    setShown(null);
    acknowledge();
  };
  // Checked before onboarding, so the title bar's button works even while the card is held back.
  if (shown) return <WhatsNewModal releases={shown} onClose={close} />;
  return (
    announcement &&
    !onboardingActive && (
      <WhatsNewSpotlight
        announcement={announcement}
        onExpand={() => setShown(announcement)}
        onDismiss={acknowledge}
      />
    )
  );
}
