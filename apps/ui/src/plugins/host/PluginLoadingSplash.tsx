/*
 * Fills the window while plugins load, if that takes longer than a short delay. A single count of
 * seconds drives the message, the dots and the replay of the tiles. It measures time and not real
 * progress, so the last message simply stays until the splash is unmounted.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { classes } from '../../core/elements/classes';

const SPLASH_MESSAGES = ['Initializing core', 'Linking modules', 'Syncing pipeline', 'Environment ready'];
const TILES = [0, 1, 2, 3, 4, 5];
/** An ordinary start is over by then, and shows no splash that would only flash. */
const SHOWN_AFTER_MS = 400;

export function PluginLoadingSplash(): ReactNode {
  // Null until the delay is over, and nothing is drawn till then.
  const [seconds, setSeconds] = useState<number | null>(null);
  useEffect(() => {
    const show = setTimeout(() => setSeconds(0), SHOWN_AFTER_MS);
    // Starts at mount like the timeout, not after it: the count becomes 0 at 400 ms and 1 at 1000
    // ms, so the first step is shorter.
    const tick = setInterval(() => setSeconds((before) => (before ?? 0) + 1), 1000);
    // Loading may end before the delay does, so both timers have to be cleared.
    return () => {
      clearTimeout(show);
      clearInterval(tick);
    };
  }, []);
  if (seconds === null) return null;
  // Each message lasts two counts: at 5 the index is 2, at 6 it is 3. From there the cap holds it
  // at the last message.
  const step = Math.min(Math.floor(seconds / 2), SPLASH_MESSAGES.length - 1);
  // The grid's key changes every third count, which mounts the tiles anew and replays their
  // animation. They start 110 ms apart, the sixth after 550 ms.
  return (
    <div
      role="status"
      className="fixed inset-0 flex animate-fade-in flex-col items-center justify-center gap-5 bg-bg"
    >
      <div key={Math.floor(seconds / 3)} className="grid grid-cols-3 gap-2">
        {TILES.map((tile) => (
          <div
            key={tile}
            className="flex h-12 w-10 animate-tile-in flex-col gap-1.5 rounded border border-border bg-panel p-2"
            style={{ animationDelay: `${tile * 110}ms` }}
          >
            <span className="size-1.5 rounded-full bg-accent" />
            <span className="h-0.5 rounded bg-text-muted/50" />
            <span className="h-0.5 w-2/3 rounded bg-text-muted/50" />
          </div>
        ))}
      </div>
      <p className="text-xs tracking-widest text-text-muted uppercase">{SPLASH_MESSAGES[step]}</p>
      <div className="flex gap-1.5">
        {SPLASH_MESSAGES.map((message, index) => (
          <span
            key={message}
            className={classes('size-1 rounded-full', index <= step ? 'bg-accent' : 'bg-border')}
          />
        ))}
      </div>
    </div>
  );
}
