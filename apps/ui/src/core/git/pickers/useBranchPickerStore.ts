import { create } from 'zustand';
import { closeOverlay, lateOverlay } from '../../elements/lateOverlay';

export type BranchPickerMode = { name: 'main' | 'pick-source' } | { name: 'enter-name'; source: string };

const AT_START = { text: '', mode: { name: 'main' } as BranchPickerMode };

export const useBranchPickerStore = create(() => AT_START);

/** Its `toggle` is the only way of closing that keeps the text and the mode. */
export const branchPicker = lateOverlay(() => import('./BranchPicker'));
export function closeBranchPicker(): void {
  useBranchPickerStore.setState(AT_START);
  closeOverlay();
}
export const setBranchPickerMode = (mode: BranchPickerMode): void =>
  useBranchPickerStore.setState({ mode, text: '' });
