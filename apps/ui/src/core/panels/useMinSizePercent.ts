/*
 * Turns a least panel size in pixels into a percentage of the measured group, and measures again
 * whenever the group changes its size. Until the first measurement the given minimum percentage
 * holds.
 */
import { type RefCallback, useCallback, useState } from 'react';

export const MAX_MIN_PANEL_PERCENT = 70;
export const BOTTOM_PANEL_MIN_PX = 160;
export const RIGHT_PANEL_MIN_PX = 300;

export function minSizePercent(pixels: number, minimumPercent: number, groupPixels: number): number {
  // For 160 pixels of 700 and a minimum of 10, 22.857 is rounded up to 22.9; 300 pixels of 400
  // would be 75 and is capped at 70.
  const wanted = (pixels / groupPixels) * 100;
  const percent = Math.min(Math.max(wanted, minimumPercent), MAX_MIN_PANEL_PERCENT);
  return Math.ceil(percent * 10) / 10;
}

/** The least size of a panel in percent of its group, however large the group is. */
export function useMinSizePercent(
  pixels: number,
  minimumPercent: number,
  direction: 'horizontal' | 'vertical',
): { groupRef: RefCallback<HTMLElement>; minSize: number } {
  const [minSize, setMinSize] = useState(minimumPercent);
  const groupRef = useCallback(
    (element: HTMLElement | null) => {
      if (!element) return;
      const observer = new ResizeObserver(() => {
        const size = direction === 'horizontal' ? element.clientWidth : element.clientHeight;
        // A group without any extent, such as a hidden one, would divide by zero and jump to the
        // cap, so the last size is kept.
        if (size > 0) setMinSize(minSizePercent(pixels, minimumPercent, size));
      });
      observer.observe(element);
      return () => observer.disconnect();
    },
    [pixels, minimumPercent, direction],
  );
  return { groupRef, minSize };
}
