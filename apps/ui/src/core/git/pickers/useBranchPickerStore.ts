import { create } from 'zustand';

export type BranchPickerMode = { name: 'main' | 'pick-source' } | { name: 'enter-name'; source: string };

const AT_START = { text: '', mode: { name: 'main' } as BranchPickerMode };

export const useBranchPickerStore = create(() => ({ isOpen: false, ...AT_START }));

/** The only way of closing that keeps the text and the mode. */
export const toggleBranchPicker = (): void =>
  useBranchPickerStore.setState(({ isOpen }) => ({ isOpen: !isOpen }));
export const closeBranchPicker = (): void => useBranchPickerStore.setState({ isOpen: false, ...AT_START });
export const setBranchPickerMode = (mode: BranchPickerMode): void =>
  useBranchPickerStore.setState({ mode, text: '' });
