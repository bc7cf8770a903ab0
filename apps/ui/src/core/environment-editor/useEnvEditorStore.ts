import { create } from 'zustand';

export interface EnvEditorFocusRequest {
  /** The key of an environment; empty for the one that is selected. */
  envPath: string;
  varKey: string;
  /** In the document that was clicked: from the environment, or from a `.env` file. */
  hasValue: boolean;
  profile: string;
}

export const EMPTY_ENTRY = { key: '', value: '', isPrivate: false };

/** What the Environments tab keeps while another tab shows. */
interface EnvEditorStore {
  /** By project: the profile that the tab showed last. */
  lastEnvEditorProfile: Record<string, string>;
  /** The id of an environment, or `GLOBAL_RUNTIME`. */
  selectedId: string | null;
  pendingEnvEditorFocus: EnvEditorFocusRequest | null;
  addEntry: typeof EMPTY_ENTRY;
  /** The entry for a name that was clicked, as long as nobody has typed into it. */
  offered: typeof EMPTY_ENTRY;
  /** The environment that `addEntry` stands above. */
  shown: { draftKey: string; id: string } | null;
  treeScrollTop: number;
}

export const GLOBAL_RUNTIME = '__global__';

export const useEnvEditorStore = create<EnvEditorStore>()(() => ({
  lastEnvEditorProfile: {},
  selectedId: null,
  pendingEnvEditorFocus: null,
  addEntry: EMPTY_ENTRY,
  offered: EMPTY_ENTRY,
  shown: null,
  treeScrollTop: 0,
}));

export const showProfile = (project: string, profile: string): void =>
  useEnvEditorStore.setState(({ lastEnvEditorProfile }) => ({
    lastEnvEditorProfile: { ...lastEnvEditorProfile, [project]: profile },
  }));

export function requestEnvEditorFocus(project: string, request: EnvEditorFocusRequest): void {
  showProfile(project, request.profile);
  useEnvEditorStore.setState({ pendingEnvEditorFocus: request });
}

/** Whether the row for a new variable holds something of the user's. */
export function isAdding(): boolean {
  const { addEntry, offered } = useEnvEditorStore.getState();
  return addEntry !== offered && addEntry.key.trim() + addEntry.value !== '';
}

/** Puts a name without a value into the row for a new variable, where it waits for one. */
export function offerVariable(key: string): void {
  if (isAdding()) return;
  const offered = { ...EMPTY_ENTRY, key };
  useEnvEditorStore.setState({ addEntry: offered, offered });
}
