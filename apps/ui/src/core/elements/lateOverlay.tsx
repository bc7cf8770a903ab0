import type { ComponentType, ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { create } from 'zustand';
import { holdKeys } from '../focus/holdKeys';
import { hideTip } from './tipStore';

/** One at a time. */
const useOpenOverlay = create<{ Shown: ComponentType | null }>()(() => ({ Shown: null }));
let focusedBefore: Element | null = null;

function show(Shown: ComponentType): void {
  if (!useOpenOverlay.getState().Shown) focusedBefore = document.activeElement;
  hideTip();
  // At once, or the next letter would still go to the document.
  flushSync(() => useOpenOverlay.setState({ Shown }));
}

/** The focus is back when it returns, so that what follows finds the window as the user left it. */
export function closeOverlay(): void {
  if (!useOpenOverlay.getState().Shown) return;
  flushSync(() => useOpenOverlay.setState({ Shown: null }));
  if (focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
  focusedBefore = null;
}

/**
 * An `Overlay` or `Picker` that a key opens, with code that is loaded late: give `preload` to the feature's `whenIdle`.
 * Should the key come first, the letters behind it wait for the field. It ends with `closeOverlay`.
 */
export function lateOverlay(load: () => Promise<{ default: ComponentType }>) {
  let Loaded: ComponentType | undefined;
  const preload = async () => {
    Loaded ??= (await load()).default;
    return Loaded;
  };
  const open = async () => (Loaded ? show(Loaded) : holdKeys(async () => show(await preload())));
  const isOpen = () => useOpenOverlay.getState().Shown === Loaded;
  return { preload, open, isOpen, toggle: async () => (isOpen() ? closeOverlay() : open()) };
}

export function OverlayLayer(): ReactNode {
  const Shown = useOpenOverlay((store) => store.Shown);
  return Shown && <Shown />;
}
