import { appLogger } from './appLogger';
import { reasonOf } from './reasonOf';
import { windowEventBroadcaster } from './windowEventBroadcaster';

/** For an action that nobody waits for, such as a key's or a menu item's: the user still sees that it failed. */
export function reportFailure(failure: unknown): void {
  appLogger.error('system', 'An action failed', {}, failure);
  windowEventBroadcaster.emitEvent('toast:error', {
    title: 'That did not work',
    description: reasonOf(failure),
  });
}
