/*
 * Draws a placeholder for the plugin browser: a blank bar, a line of text with three bouncing dots
 * and five card shapes. It takes no props and holds no state; all movement comes from CSS
 * animations, which inline delays in milliseconds set off one after another.
 */
import type { ReactNode } from 'react';

/**
 * Widths of the bars in each card shape, from top to bottom. They also serve as React keys, so no
 * width may appear twice.
 */
const BARS = ['w-2/3', 'w-1/3', 'w-full', 'w-5/6', 'w-1/4'];

export function PluginBrowserSkeleton(): ReactNode {
  return (
    <div role="status" className="flex h-full flex-col gap-2 overflow-hidden p-2">
      <div className="h-7 shrink-0 rounded bg-active" />
      <p className="flex items-center justify-center gap-1 py-1 text-sm text-text-muted">
        {[0, 160, 320].map((delay) => (
          <span
            key={delay}
            className="size-1 animate-bounce rounded-full bg-accent"
            style={{ animationDelay: `${delay}ms` }}
          />
        ))}
        <span className="ml-1">Assembling plugins</span>
      </p>
      {[0, 110, 220, 330, 440].map((delay) => (
        <div
          key={delay}
          className="relative flex shrink-0 animate-tile-in gap-2.5 overflow-hidden rounded-md p-2"
          style={{ animationDelay: `${delay}ms` }}
        >
          <div className="size-14 rounded-md bg-active" />
          <div className="flex flex-1 flex-col gap-2">
            {BARS.map((width) => (
              <div key={width} className={`h-2.5 rounded bg-active ${width}`} />
            ))}
          </div>
          <div className="absolute inset-y-0 w-1/3 animate-sweep bg-linear-to-r from-transparent via-hover to-transparent [animation-duration:2500ms]" />
        </div>
      ))}
    </div>
  );
}
