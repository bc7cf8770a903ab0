import { windowEventBroadcaster } from '../../log/windowEventBroadcaster';

interface Source {
  pause(): unknown;
  resume(): unknown;
}

const LOOK_AGAIN_MS = 20;
const paused = new WeakSet<Source>();

/**
 * Call it after each message of a stream. A server may send faster than the windows read: all that waits for them would
 * fill the memory, and keep back the answers that their users wait for.
 */
export function keepPace(source: Source): void {
  if (paused.has(source) || !windowEventBroadcaster.isBehind()) return;
  paused.add(source);
  source.pause();
  const look = () => {
    if (windowEventBroadcaster.isBehind()) {
      setTimeout(look, LOOK_AGAIN_MS);
      return;
    }
    paused.delete(source);
    source.resume();
  };
  setTimeout(look, LOOK_AGAIN_MS);
}
