import type { ToastPayload } from '@pelmor/contract';
import { toast } from 'sonner';
import { bridge } from '../bridge';
import { showFailure } from '../elements/showFailure';

const DURATION_MS = 4000;
const OFFER_DURATION_MS = 12_000;

const KINDS = {
  'toast:show': toast,
  'toast:info': toast.info,
  'toast:success': toast.success,
  'toast:warning': toast.warning,
  'toast:error': toast.error,
};

/** Shows what the core has to say. */
export function showCoreToasts(): void {
  for (const [channel, show] of Object.entries(KINDS)) {
    bridge.ipc.on(channel as keyof typeof KINDS, (_event, { title, description, duration }: ToastPayload) => {
      show(title, {
        description: description || undefined,
        duration: duration || DURATION_MS,
        closeButton: true,
      });
    });
  }
  bridge.ipc.on('toast:channelSwitch', (_event, { version, targetChannel }) => {
    const isEarly = targetChannel === 'early-access';
    const channel = isEarly ? 'Early Access' : 'Stable';
    toast.info(`v${version} available on ${channel}`, {
      description: `A newer version is available on the ${channel} channel.`,
      duration: OFFER_DURATION_MS,
      closeButton: true,
      action: {
        label: `Switch to ${channel}`,
        onClick: () =>
          bridge.userSettings
            .toggleEarlyAccess(isEarly)
            .catch(showFailure('Early Access could not be changed')),
      },
    });
  });
}
