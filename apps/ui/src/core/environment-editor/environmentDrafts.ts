import {
  type EnvEditsToSave,
  type EnvYamlTrees,
  enqueue,
  messageOf,
  type RequestScope,
} from '@pelmor/contract';
import { DEFAULT_PROFILE, nestedEnvKey } from '@pelmor/engine';
import { toast } from 'sonner';
import { create } from 'zustand';
import type { SaveOutcome, TabDrafts } from '../drafts/tabDrafts';
import { invalidateEnvironmentQueries } from '../environment/hooks';
import { commitFocusedField } from '../focus/commitFocusedField';
import { relativePath } from '../helpers/paths';
import { boundBridge } from '../project/boundBridge';
import { type EditorTree, mergeEnvTrees, newId, replaceEnvNode } from './editorTree';
import { markEnvTourProgress } from './markEnvTourProgress';
import {
  adoptTree,
  diffEnvTrees,
  saveableTree,
  type TreeAndBase,
  unfinishedEnvironments,
} from './treeChanges';
import { changeAddRow, EMPTY_ENTRY, projectsAdding, useEnvEditorStore } from './useEnvEditorStore';

const ENV_SAVE_DEBOUNCE_MS = 800;
const CHOOSE = 'The files changed too. Choose in the Environments tab which stays.';

export interface EnvDraft extends TreeAndBase {
  /** Has changes that the files lack. */
  isEdited?: boolean;
  /** What the files have changed too; nothing is saved until the user says which stays. */
  conflicts?: string[];
  /** The trees that it shows unchanged. */
  received?: EnvYamlTrees;
  failure?: string;
}

/** By `workspaceEnvKey`. Not in the editors' store: these hold secrets, which neither plugins nor crash copies get. */
export const useEnvDrafts = create<Record<string, EnvDraft | undefined>>()(() => ({}));

export const workspaceEnvKey = (projectPath: string, profile: string): string => `${projectPath}\0${profile}`;

const timers = new Map<string, ReturnType<typeof setTimeout>>();
const draftOf = (key: string) => useEnvDrafts.getState()[key];

function change(key: string, changed: Partial<EnvDraft>): void {
  const draft = draftOf(key);
  if (draft) useEnvDrafts.setState({ [key]: { ...draft, ...changed } });
}

/** Shows what the files hold, unless edits are on their way there: the trees come again after that save. */
export function receiveTrees(key: string, trees: EnvYamlTrees): void {
  const draft = draftOf(key) ?? { tree: [], base: [] };
  if (draft.isEdited || draft.received === trees) return;
  const adopted = adoptTree(mergeEnvTrees(trees.public, trees.private), draft);
  useEnvDrafts.setState({ [key]: { ...adopted, received: trees } });
}

/** False when it changes nothing. */
export function commitTree(key: string, edit: (tree: EditorTree) => EditorTree): boolean {
  const before = draftOf(key)?.tree;
  const tree = before && edit(before);
  if (tree === before) return false;
  change(key, { tree, isEdited: true, received: undefined });
  clearTimeout(timers.get(key));
  timers.set(
    key,
    setTimeout(() => void saveDraft(key), ENV_SAVE_DEBOUNCE_MS),
  );
  return true;
}

/** Saves at once; true when the files have it all. */
export const saveDraft = (key: string, prefer?: EnvEditsToSave['prefer']): Promise<boolean> =>
  enqueue(key, async () => {
    clearTimeout(timers.get(key));
    const draft = draftOf(key);
    if (!draft?.isEdited) return true;
    const [projectPath = '', profile = ''] = key.split('\0');
    const base = saveableTree(draft.tree, draft.base);
    const edits = diffEnvTrees(draft.base, base);
    const toastId = { id: `environments-${key}` };
    try {
      if (edits.length > 0) {
        const { conflicts } = await boundBridge().env.saveEdits({ projectPath, profile, edits, prefer });
        if (conflicts.length > 0) {
          change(key, { conflicts, failure: undefined });
          toast.warning("Couldn't save environment changes", {
            ...toastId,
            description: CHOOSE,
          });
          return false;
        }
        // What was read before this save is stale from now on, and isn't taken over.
        void invalidateEnvironmentQueries();
        markEnvTourProgress(base);
      }
      toast.dismiss(toastId.id);
      change(key, {
        base,
        isEdited: draftOf(key)?.tree !== draft.tree,
        conflicts: undefined,
        failure: undefined,
      });
      return true;
    } catch (failure) {
      change(key, { failure: messageOf(failure), conflicts: undefined });
      toast.error("Couldn't save environment changes", { ...toastId, description: messageOf(failure) });
      return false;
    }
  });

/** For a renamed profile, whose rows stay on the screen as they are. */
export const moveDraft = (from: string, to: string): void =>
  useEnvDrafts.setState({ [from]: undefined, [to]: draftOf(from) });

/** Forgets a profile's edits, once a save under way has ended. */
export function dropDraft(key: string): Promise<void> {
  clearTimeout(timers.get(key));
  useEnvDrafts.setState({ [key]: undefined });
  return enqueue(key, async () => {});
}

const editedKeys = (): string[] =>
  Object.keys(useEnvDrafts.getState()).filter((key) => draftOf(key)?.isEdited);
export const hasUnsavedEnvironments = (): boolean => editedKeys().length > 0;
export const saveEnvironments = async (): Promise<boolean> =>
  (await Promise.all(editedKeys().map((key) => saveDraft(key)))).every(Boolean);

/** Why the files lack what was typed for the environment that a request reads: it would go out with an old value. */
export function unsavedReason({ projectFolder, activeEnv, activeProfile }: RequestScope): string | undefined {
  const isRead = (key: string) => {
    const [folder = '', profile = ''] = key.split('\0');
    if (folder === projectFolder) return profile === (activeProfile ?? DEFAULT_PROFILE);
    const nested = relativePath(projectFolder, folder);
    return nested && activeEnv?.startsWith(nestedEnvKey(nested, profile, ''));
  };
  const unsaved = activeEnv ? editedKeys().filter(isRead).map(draftOf) : [];
  return unsaved.map((draft) => draft?.failure ?? (draft?.conflicts && CHOOSE)).find(Boolean);
}

/** Rows that no save takes yet. They outlive the tab, but not the window. */
const unfinishedIn = (key: string): string[] => {
  const draft = draftOf(key);
  return draft ? unfinishedEnvironments(draft.tree, draft.base) : [];
};
const unfinishedKeys = (): string[] =>
  Object.keys(useEnvDrafts.getState()).filter((key) => unfinishedIn(key).length > 0);

/** Adds what stands in a row for a new variable to the environment below it. */
function addWaitingEntries(): void {
  for (const project of projectsAdding()) {
    const { entry = EMPTY_ENTRY, above } = useEnvEditorStore.getState().addRows[project] ?? {};
    const key = entry.key.trim();
    if (!key || !above) continue;
    const isAdded = commitTree(above.draftKey, (tree) =>
      replaceEnvNode(tree, above.id, (node) => ({
        ...node,
        variables: [...node.variables, { ...entry, id: newId(), key }],
      })),
    );
    if (isAdded) changeAddRow(project, { entry: EMPTY_ENTRY });
  }
}

async function save(): Promise<SaveOutcome> {
  addWaitingEntries();
  if (!(await saveEnvironments())) return 'failed';
  const names = unfinishedKeys().flatMap(unfinishedIn);
  if (names.length === 0 && projectsAdding().length === 0) return 'saved';
  toast.warning("Couldn't save all variables", {
    description: `Each needs a key of its own${names.length > 0 ? `. Look in ${names.join(', ')}` : ''}.`,
  });
  return 'refused';
}

export const environmentDrafts: TabDrafts = {
  has: () => editedKeys().length + unfinishedKeys().length + projectsAdding().length > 0,
  flush: () => {
    commitFocusedField();
    return saveEnvironments();
  },
  save,
  discard: () => {
    for (const key of [...editedKeys(), ...unfinishedKeys()]) void dropDraft(key);
    for (const project of projectsAdding()) changeAddRow(project, { entry: EMPTY_ENTRY });
  },
};
