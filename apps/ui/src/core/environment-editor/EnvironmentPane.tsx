import { Eye, EyeOff } from 'lucide-react';
import { type Dispatch, type ReactNode, type SetStateAction, useState } from 'react';
import { Button } from '../elements/Button';
import { classes } from '../elements/classes';
import { showFailure } from '../elements/showFailure';
import { Tip } from '../elements/Tip';
import { invalidateRuntimeVariables } from '../environment/hooks';
import { boundBridge } from '../project/boundBridge';
import { sourceLabel } from './EnvTreeRow';
import { replaceEnvNode, toggleEnvHidden } from './editorTree';
import { commitTree } from './environmentDrafts';
import { NameField } from './parts';
import { RuntimeVariablesTable, useRuntimeSection } from './RuntimeVariablesTable';
import { GLOBAL_RUNTIME } from './useEnvEditorStore';
import type { SourceRow } from './useEnvSources';
import { VariablesTable } from './VariablesTable';
import { visibilityOf } from './visibility';

/** The ids of variables or the names of runtime variables, whichever table shows. */
interface SelectionProps {
  selected: ReadonlySet<string>;
  onSelect: Dispatch<SetStateAction<Set<string>>>;
}

const QUIET =
  'flex h-6 items-center gap-1 rounded px-1.5 text-sm text-text-muted hover:bg-hover hover:text-text';

export function EnvironmentPane({
  row,
  highlight,
  ...selection
}: SelectionProps & { row: SourceRow; highlight: { varKey: string } | null }): ReactNode {
  const { node, source, envKey } = row;
  const [view, setView] = useState<'variables' | 'runtime'>('variables');
  const [followed, setFollowed] = useState(highlight);
  if (highlight !== followed) {
    setFollowed(highlight);
    if (highlight) setView('variables');
  }
  const [isNaming, setIsNaming] = useState(false);
  const captured = useRuntimeSection(envKey, source.profile).variables.length;
  const privateCount = node.variables.filter(({ isPrivate }) => isPrivate).length;
  const isLocked = source.problems.length > 0;
  const { label, tip } = visibilityOf(row);
  const setDisplayName = (text: string) =>
    commitTree(source.key, (tree) =>
      replaceEnvNode(tree, node.id, (found) => ({ ...found, displayName: text || undefined })),
    );
  const viewButton = (name: typeof view, title: string) => (
    <button
      type="button"
      aria-pressed={view === name}
      className={classes(
        'h-7 border-b-2 px-2',
        view === name ? 'border-accent' : 'border-transparent text-text-muted hover:text-text',
      )}
      onClick={() => {
        if (view !== name) selection.onSelect(new Set());
        setView(name);
        if (name === 'runtime') void invalidateRuntimeVariables();
      }}
    >
      {title}
    </button>
  );

  return (
    <>
      <fieldset disabled={isLocked} className="flex min-w-0 flex-wrap items-center gap-x-2">
        <h2 className="truncate text-lg font-semibold">{node.name}</h2>
        {source.relPath !== undefined && (
          <span className="text-sm text-text-muted">{sourceLabel(source)}</span>
        )}
        {isNaming ? (
          <NameField
            label="Display name"
            placeholder="Add display name..."
            initial={node.displayName}
            onChange={setDisplayName}
            onCommit={() => setIsNaming(false)}
            onCancel={() => setIsNaming(false)}
          />
        ) : (
          <button type="button" title="Edit display name" className={QUIET} onClick={() => setIsNaming(true)}>
            {node.displayName || 'Add display name'}
          </button>
        )}
        <span className="ml-auto text-sm text-text-muted">
          {node.variables.length} vars{privateCount > 0 && ` · ${privateCount} private`}
        </span>
        {source.relPath === undefined && (
          <Tip label={tip} side="bottom" align="end">
            <button
              type="button"
              className={QUIET}
              onClick={() => commitTree(source.key, (tree) => toggleEnvHidden(tree, row))}
            >
              {row.hidden ? <EyeOff size={13} /> : <Eye size={13} />}
              {label}
            </button>
          </Tip>
        )}
      </fieldset>
      <div className="flex border-b border-border">
        {viewButton('variables', 'Variables')}
        {viewButton('runtime', captured > 0 ? `Runtime ${captured}` : 'Runtime')}
      </div>
      {view === 'runtime' ? (
        <RuntimeVariablesTable section={envKey} profile={source.profile} {...selection} />
      ) : (
        <fieldset disabled={isLocked} className="contents">
          <VariablesTable row={row} highlight={highlight} {...selection} />
        </fieldset>
      )}
    </>
  );
}

export function GlobalRuntimePane(selection: SelectionProps): ReactNode {
  const { variables } = useRuntimeSection(GLOBAL_RUNTIME);
  const [isAsking, setIsAsking] = useState(false);
  const clear = async () => {
    setIsAsking(false);
    await boundBridge()
      .variables.writeVariables({}, GLOBAL_RUNTIME)
      .catch(showFailure("Couldn't clear the variables"));
    selection.onSelect(new Set());
    await invalidateRuntimeVariables();
  };
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <h2 className="text-lg font-semibold">Global Runtime</h2>
        <span className="mr-auto text-sm text-text-muted">· captured with no active environment</span>
        {isAsking && (
          <>
            Clear all?
            <Button look="danger" className="h-6" onClick={() => void clear()}>
              Yes
            </Button>
          </>
        )}
        {variables.length > 0 && (
          <Button className="h-6" onClick={() => setIsAsking(!isAsking)}>
            {isAsking ? 'No' : 'Clear All'}
          </Button>
        )}
      </div>
      <RuntimeVariablesTable section={GLOBAL_RUNTIME} {...selection} />
    </>
  );
}
