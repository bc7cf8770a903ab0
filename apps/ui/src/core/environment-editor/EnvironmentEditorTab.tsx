import { DEFAULT_PROFILE } from '@pelmor/engine';
import { Layers } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { toast } from 'sonner';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { Button } from '../elements/Button';
import { ConfirmDialog } from '../elements/ConfirmDialog';
import { ResizableHandle, ResizablePanel, ResizablePanelGroup } from '../elements/Resizable';
import { useEnvironments, useEnvProfiles } from '../environment/hooks';
import { useActiveProject } from '../project/useAppState';
import { EnvironmentPane, GlobalRuntimePane } from './EnvironmentPane';
import { EnvTreeColumn, type Renaming } from './EnvTreeColumn';
import { type EditorEnvNode, type EditorTree, newId, replaceEnvNode, uniqueEnvName } from './editorTree';
import { commitTree, saveEnvironments, useEnvDrafts, workspaceEnvKey } from './environmentDrafts';
import { ProfileName, ProfilePicker } from './ProfilePicker';
import { plural } from './parts';
import { SourceNotices } from './SourceNotices';
import { GLOBAL_RUNTIME, offerVariable, useEnvEditorStore } from './useEnvEditorStore';
import { type SourceRow, useEnvSources } from './useEnvSources';

const HIGHLIGHT_MS = 2500;

const Centered = ({ children }: { children: ReactNode }): ReactNode => (
  <div className="flex h-full flex-col items-center justify-center gap-3 p-6 text-center text-text-muted">
    {children}
  </div>
);

/** The environment itself, or the parent that it has the variable from. */
const findOwner = ({ ancestors, node }: SourceRow, varKey: string): EditorEnvNode | undefined =>
  [...ancestors, node].findLast(({ variables }) => variables.some(({ key }) => key === varKey));

function ProfileEditor({
  project,
  profile,
  activeEnv,
}: {
  project: string;
  profile: string;
  activeEnv?: string | null;
}): ReactNode {
  const { sources, rows, own, isCurrent, error } = useEnvSources(project, profile);
  const wantedId = useEnvEditorStore((store) => store.selectedId);
  const request = useEnvEditorStore((store) => store.pendingEnvEditorFocus);
  const [selected, setSelected] = useState(new Set<string>());
  const [renaming, setRenaming] = useState<Renaming | null>(null);
  const [switchTo, setSwitchTo] = useState<string | null>(null);
  const [highlight, setHighlight] = useState<{ varKey: string } | null>(null);

  const show = (selectedId: string) => {
    useEnvEditorStore.setState({ selectedId });
    setSelected(new Set());
    setSwitchTo(null);
    setHighlight(null);
  };
  const row =
    wantedId === GLOBAL_RUNTIME
      ? undefined
      : (rows.find(({ node }) => node.id === wantedId) ??
        rows.find(({ envKey }) => envKey === activeEnv) ??
        rows.find(({ source }) => source === own));
  const hasTrees = own !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for a request, when the trees are those of the files
  useEffect(() => {
    if (!request || !hasTrees || !isCurrent) return;
    useEnvEditorStore.setState({ pendingEnvEditorFocus: null });
    const { envPath, varKey, hasValue } = request;
    const wanted = envPath ? rows.find(({ envKey }) => envKey === envPath) : row;
    const owner = wanted && findOwner(wanted, varKey);
    if (wanted) show((owner ?? wanted.node).id);
    if (!owner && (hasValue || (envPath && !wanted))) {
      const state = hasValue ? 'has its value from' : 'has no value in';
      toast.info(`${varKey} ${state} a .env file`, { description: 'Change it there.' });
      return;
    }
    if (!owner) offerVariable(varKey);
    setHighlight({ varKey });
  }, [request, hasTrees, isCurrent]);
  useEffect(() => {
    const timer = highlight && setTimeout(() => setHighlight(null), HIGHLIGHT_MS);
    return () => clearTimeout(timer ?? undefined);
  }, [highlight]);

  if (!own) return <Centered>{error ? error.message : 'Loading environments…'}</Centered>;
  const selectedId = row?.node.id ?? wantedId;
  const rename = (next: Renaming | null) => {
    setRenaming(next);
    if (next) show(next.id);
  };
  const add = (parentId?: string) => {
    const id = newId();
    const append = (siblings: EditorTree) => [
      ...siblings,
      { id, name: uniqueEnvName(siblings), variables: [], children: [] },
    ];
    commitTree(own.key, (tree) =>
      parentId
        ? replaceEnvNode(tree, parentId, (node) => ({ ...node, children: append(node.children) }))
        : append(tree),
    );
    rename({ id, initial: '' });
  };
  const select = (id: string) => id !== selectedId && (selected.size > 0 ? setSwitchTo(id) : show(id));
  const selection = { selected, onSelect: setSelected };

  return (
    <>
      {sources.map((source) => (
        <SourceNotices key={source.key} source={source} />
      ))}
      <ResizablePanelGroup className="min-h-0 flex-1">
        <ResizablePanel
          id="environments"
          defaultSize={208}
          minSize={140}
          maxSize={320}
          groupResizeBehavior="preserve-pixel-size"
        >
          <EnvTreeColumn
            own={own}
            rows={rows}
            selectedId={selectedId}
            onSelect={select}
            renaming={renaming}
            onRename={rename}
            onAdd={add}
          />
        </ResizablePanel>
        <ResizableHandle aria-label="Resize list of environments" className="border-l border-border" />
        <ResizablePanel id="variables">
          <div key={selectedId} className="@container flex h-full flex-col gap-2 overflow-y-auto p-3">
            {row && <EnvironmentPane row={row} highlight={highlight} {...selection} />}
            {selectedId === GLOBAL_RUNTIME && <GlobalRuntimePane {...selection} />}
            {!row && selectedId !== GLOBAL_RUNTIME && (
              <Centered>
                Select an environment to view its variables.
                <Button look="primary" disabled={own.problems.length > 0} onClick={() => add()}>
                  Add Environment
                </Button>
              </Centered>
            )}
          </div>
        </ResizablePanel>
      </ResizablePanelGroup>
      {switchTo !== null && (
        <ConfirmDialog
          title="Switch environment?"
          message={`You have ${selected.size} selected variable${plural(selected.size)}. Switching environments will clear your selection.`}
          confirmLabel="Switch & Clear"
          cancelLabel="Stay"
          onCancel={() => setSwitchTo(null)}
          onConfirm={() => show(switchTo)}
        />
      )}
    </>
  );
}

/** Edits the environments of the project's profiles, and shows what requests have captured. */
export function EnvironmentEditorTab(): ReactNode {
  const project = useActiveProject();
  // The title bar keeps them current, and reading all values twice would hold the tab up.
  const { data: loaded, isPending } = useEnvironments({ refetchOnMount: false });
  const { data: profiles } = useEnvProfiles();
  const last = useEnvEditorStore((store) => store.lastEnvEditorProfile[project ?? '']);
  const wanted = last ?? loaded?.activeProfile ?? DEFAULT_PROFILE;
  const isEdited = useEnvDrafts((drafts) => drafts[workspaceEnvKey(project ?? '', wanted)]?.isEdited);
  // Its files may have gone with a change of branch.
  const profile = profiles?.includes(wanted) === false && !isEdited ? DEFAULT_PROFILE : wanted;
  useEffect(() => {
    void refresh(cacheKeys.yamlEnvironments(), cacheKeys.nestedEnvSources());
    return () => void saveEnvironments();
  }, []);

  if (!project) return <Centered>Environments belong to a project. Open a folder to edit them.</Centered>;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what the user goes on to, such as the terminal, finds what was typed
    <div
      className="flex h-full flex-col bg-bg"
      onBlur={({ currentTarget, relatedTarget }) =>
        currentTarget.contains(relatedTarget) || void saveEnvironments()
      }
    >
      <header className="flex min-h-9 shrink-0 items-center gap-2 border-b border-border px-3">
        <Layers size={14} className="shrink-0 text-text-muted" />
        <h1 className="font-semibold">Environments</h1>
        {profile !== DEFAULT_PROFILE && <ProfileName key={profile} project={project} profile={profile} />}
        <ProfilePicker project={project} profile={profile} />
      </header>
      {isPending ? (
        <Centered>Loading environments…</Centered>
      ) : (
        <ProfileEditor
          key={workspaceEnvKey(project, profile)}
          project={project}
          profile={profile}
          activeEnv={loaded?.activeEnv}
        />
      )}
    </div>
  );
}
