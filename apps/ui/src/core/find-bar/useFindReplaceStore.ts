/*
 * Holds what the find bar and the active editor share: the search text and its flags, the editor's
 * callbacks and a match to select. The bar reaches the editor through the registered callbacks,
 * and the editor reports changed matches by raising a counter. Opening the bar raises another
 * counter, so that a repeated request is noticed too.
 */
import type { SearchFlags } from '@pelmor/contract';
import { create } from 'zustand';

/** What the editor that owns the find bar does for it. */
export interface FindCallbacks {
  getStatus: () => string;
  onFindNext: () => void;
  onFindPrevious: () => void;
  onClose: () => void;
  onReplace: () => void;
  onReplaceAll: () => void;
}

interface State extends SearchFlags {
  term: string;
  replaceTerm: string;
  showReplace: boolean;
  isOpen: boolean;
  isUnifiedSearchActive: boolean;
  /** Grows when the active editor's matches change. */
  statusTick: number;
  /**
   * Null until an editor registers, and again after it unregisters, so callers must check it.
   */
  callbacks: FindCallbacks | null;
  /** Grows with every request to open the find bar. */
  openPanelTick: number;
  // A match chosen in find in files, which the editor of that file selects when it opens.
  targetLine: number | null;
  targetCol: number | null;
  targetPath: string | null;
  targetMatchIndex: number | null;
}
/**
 * Ties the value's type to the field, so setTargetLine takes a number or null but no string.
 */
type Setter<Field extends keyof State> = (value: State[Field]) => void;

interface FindReplaceStore extends State {
  setTerm: Setter<'term'>;
  setReplaceTerm: Setter<'replaceTerm'>;
  setMatchCase: Setter<'matchCase'>;
  setMatchWholeWord: Setter<'matchWholeWord'>;
  setUseRegex: Setter<'useRegex'>;
  setUseMultiline: Setter<'useMultiline'>;
  setShowReplace: Setter<'showReplace'>;
  setIsOpen: Setter<'isOpen'>;
  setUnifiedSearchActive: Setter<'isUnifiedSearchActive'>;
  setTargetLine: Setter<'targetLine'>;
  setTargetCol: Setter<'targetCol'>;
  setTargetPath: Setter<'targetPath'>;
  setTargetMatchIndex: Setter<'targetMatchIndex'>;
  bumpStatusTick: () => void;
  registerSearchCallbacks: (callbacks: FindCallbacks) => void;
  /**
   * Clears whatever is registered, whoever calls it. When one editor takes over from another, the
   * old one must unregister before the new one registers.
   */
  unregisterSearchCallbacks: () => void;
  requestOpenSearchPanel: () => void;
}

export const useFindReplaceStore = create<FindReplaceStore>()((set) => {
  // Builds a setter that writes one field and leaves the others, as set merges. The four target
  // fields are therefore written one by one, and a subscriber can see a new line beside the old
  // path in between.
  const setter =
    <Field extends keyof State>(field: Field): Setter<Field> =>
    (value) =>
      set({ [field]: value });
  return {
    term: '',
    replaceTerm: '',
    matchCase: false,
    matchWholeWord: false,
    useRegex: false,
    useMultiline: false,
    showReplace: false,
    isOpen: false,
    isUnifiedSearchActive: false,
    statusTick: 0,
    callbacks: null,
    openPanelTick: 0,
    targetLine: null,
    targetCol: null,
    targetPath: null,
    targetMatchIndex: null,
    setTerm: setter('term'),
    setReplaceTerm: setter('replaceTerm'),
    setMatchCase: setter('matchCase'),
    setMatchWholeWord: setter('matchWholeWord'),
    setUseRegex: setter('useRegex'),
    setUseMultiline: setter('useMultiline'),
    setShowReplace: setter('showReplace'),
    setIsOpen: setter('isOpen'),
    setUnifiedSearchActive: setter('isUnifiedSearchActive'),
    setTargetLine: setter('targetLine'),
    setTargetCol: setter('targetCol'),
    setTargetPath: setter('targetPath'),
    setTargetMatchIndex: setter('targetMatchIndex'),
    // Counts up from the current state, so two calls in a row add two.
    bumpStatusTick: () => set(({ statusTick }) => ({ statusTick: statusTick + 1 })),
    registerSearchCallbacks: setter('callbacks'),
    unregisterSearchCallbacks: () => set({ callbacks: null }),
    // One set changes both fields, so no subscriber sees the new tick with the bar still closed.
    // When the bar is open already, the tick is all that changes.
    requestOpenSearchPanel: () =>
      set(({ openPanelTick }) => ({ openPanelTick: openPanelTick + 1, isOpen: true })),
  };
});
