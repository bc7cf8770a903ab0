import { create } from 'zustand';

export type CreatedKind = 'pelm' | 'any' | 'folder';
export type PaletteMode = 'commands' | 'files' | CreatedKind;

/** Outlives the palette: a query that was left behind is there again, selected. */
export const usePaletteStore = create(() => ({
  mode: 'files' as PaletteMode,
  query: '',
  fileMask: '',
  isMaskShown: false,
}));

export const setQuery = (query: string): void => usePaletteStore.setState({ query });
