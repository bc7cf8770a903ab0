import { create } from 'zustand';

export interface EnvEditorFocusRequest {
  /** The key of an environment; empty for the one that is selected. */
  envPath: string;
  varKey: string;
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
