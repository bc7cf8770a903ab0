import { readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';

type Handler = (...args: unknown[]) => unknown;

/** Milliseconds by the beginning of a channel's name, as JSON. */
const file = process.env.PELMOR_HOLD;

/** Read at once: a later message must not overtake a call that isn't held. */
function timeFor(channel: string): number {
  try {
    const times: Record<string, number> = JSON.parse(readFileSync(file ?? '', 'utf8'));
    return Math.max(
      0,
      ...Object.keys(times).map((start) => (channel.startsWith(start) ? (times[start] ?? 0) : 0)),
    );
  } catch {
    return 0;
  }
}

async function hold(channel: string): Promise<void> {
  const start = performance.now();
  while (performance.now() - start < timeFor(channel)) await wait(20);
}

/**
 * Shows what a slow disk, a network folder or a large repository does: a call waits its time before it is handled,
 * or until the file no longer names it. With "answer:" before its name, what is done already is answered late.
 */
export function holdCalls(channel: string, handler: Handler): Handler {
  if (!file) return handler;
  return async (...args) => {
    await hold(channel);
    const answer = await handler(...args);
    await hold(`answer:${channel}`);
    return answer;
  };
}
