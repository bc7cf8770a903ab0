import type { ReactNode } from 'react';
import { create } from 'zustand';

export interface TipContent {
  label: ReactNode;
  side: 'top' | 'right' | 'bottom' | 'left';
  align: 'start' | 'center' | 'end';
}
export interface ShownTip extends TipContent {
  anchor: HTMLElement;
}

const DELAY_MS = 300;
/** Right after one tooltip, the next shows at once. */
const NEXT_AT_ONCE_MS = 1000;

export const useTipStore = create<{ tip: ShownTip | null }>()(() => ({ tip: null }));

let timer: ReturnType<typeof setTimeout> | undefined;
let hiddenAt = Number.NEGATIVE_INFINITY;

let isSuspended = false;

/** While a tip of the tour shows, which tooltips would cover. */
export function suspendTips(suspended: boolean): void {
  isSuspended = suspended;
  if (suspended) hideTip();
}

export function showTipSoon(tip: ShownTip): void {
  clearTimeout(timer);
  if (isSuspended || !tip.label) return;
  const isNext = performance.now() - hiddenAt < NEXT_AT_ONCE_MS;
  const show = () => {
    // A row that was staged meanwhile took its button along.
    if (tip.anchor.checkVisibility()) useTipStore.setState({ tip });
  };
  timer = setTimeout(show, isNext ? 0 : DELAY_MS);
}

export function hideTip(): void {
  clearTimeout(timer);
  if (!useTipStore.getState().tip) return;
  hiddenAt = performance.now();
  useTipStore.setState({ tip: null });
}
