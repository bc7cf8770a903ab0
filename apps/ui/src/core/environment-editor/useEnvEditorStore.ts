import { create } from 'zustand';
import { cachedProject } from '../project/useAppState';

export interface EnvEditorFocusRequest {
  /** The key of an environment; empty for the one that is selected. */
  envPath: string;
  varKey: string;
  /** In the document that was clicked: from the environment, or from a `.env` file. */
  hasValue: boolean;
  profile: string;
}

export const EMPTY_ENTRY = { key: '', value: '', isPrivate: false };

interface AddRow {
  entry: typeof EMPTY_ENTRY;
  /** For a name that was clicked, as long as nobody has typed into it. */
  isOffered?: boolean;
  /** The environment that it stands above. */
  above?: { draftKey: string; id: string };
}

/** What the Environments tab keeps while another tab shows. */
interface EnvEditorStore {
  /** By project: the profile that the tab showed last. */
  lastEnvEditorProfile: Record<string, string>;
  /** The id of an environment, or `GLOBAL_RUNTIME`. */
  selectedId: string | null;
  pendingEnvEditorFocus: EnvEditorFocusRequest | null;
  /** By project: the row for a new variable, which may hold a secret. */
  addRows: Record<string, AddRow | undefined>;
  treeScrollTop: number;
}

export const GLOBAL_RUNTIME = '__global__';

export const useEnvEditorStore = create<EnvEditorStore>()(() => ({
  lastEnvEditorProfile: {},
  selectedId: null,
  pendingEnvEditorFocus: null,
  addRows: {},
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

export const changeAddRow = (project: string, changed: Partial<AddRow>): void =>
  useEnvEditorStore.setState(({ addRows }) => ({
    addRows: { ...addRows, [project]: { entry: EMPTY_ENTRY, ...addRows[project], ...changed } },
  }));

/** The projects whose row for a new variable holds something of the user's. */
export const projectsAdding = (): string[] =>
  Object.entries(useEnvEditorStore.getState().addRows).flatMap(([project, row]) =>
    row && !row.isOffered && row.entry.key.trim() + row.entry.value !== '' ? project : [],
  );

/** Puts a name without a value into the row for a new variable, where it waits for one. */
export function offerVariable(key: string): void {
  const project = cachedProject() ?? '';
  if (!projectsAdding().includes(project))
    changeAddRow(project, { entry: { ...EMPTY_ENTRY, key }, isOffered: true });
}
