/*
 * Draws the environment tree as a filterable list, with the project's own environments above those
 * of other projects. Rows report actions by id through `act`, which finds the current row and
 * hands it to `actOn`. That either changes local state (collapsed, chosen, asked), calls the
 * parent for selecting, renaming and adding, or commits a new tree to the draft of `own`. Deleting
 * first passes through `asked`, which opens a dialog. The scroll position lives in the editor's
 * store, so it outlasts the column.
 */
import { FuzzyPatternMatcher } from '@pelmor/matching';
import { Ellipsis, Globe, Plus, X } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Button, IconButton } from '../elements/Button';
import { ConfirmDeleteDialog, ConfirmDialog } from '../elements/ConfirmDialog';
import { classes } from '../elements/classes';
import { menuClasses } from '../elements/menuClasses';
import { canRename, EnvTreeRow, indentOf, type TreeAction } from './EnvTreeRow';
import {
  commitEnvRename,
  type EditorTree,
  replaceEnvNode,
  toggleEnvHidden,
  uniqueEnvName,
  withFreshIds,
} from './editorTree';
import { commitTree } from './environmentDrafts';
import { NameField, plural, SearchField, SelectAll, toggledIn } from './parts';
import { useRuntimeSection } from './RuntimeVariablesTable';
import { GLOBAL_RUNTIME, useEnvEditorStore } from './useEnvEditorStore';
import type { EnvSource, SourceRow } from './useEnvSources';

export interface Renaming {
  id: string;
  /**
   * What the name field starts with. For a fresh copy this is the generated name.
   */
  initial: string;
}

interface EnvTreeColumnProps {
  own: EnvSource;
  /**
   * Flat, with the rows of `own` first: the column draws the remainder after them as other
   * projects.
   */
  rows: SourceRow[];
  selectedId: string | null;
  onSelect(id: string): void;
  renaming: Renaming | null;
  /** Selects the environment too. */
  onRename(renaming: Renaming | null): void;
  onAdd(parentId?: string): void;
}

/**
 * Keeps a row if one of its own texts matches and none of its ancestors is collapsed. A match
 * doesn't bring its parents along, nor does it open a collapsed one. A blank filter matches
 * everything.
 */
function filterRows(rows: SourceRow[], filter: string, collapsed: ReadonlySet<string>): SourceRow[] {
  const matcher = filter.trim() ? new FuzzyPatternMatcher(`* ${filter}`) : null;
  return rows.filter(({ node, ancestors, source: { relPath, profile } }) => {
    // Rows whose source has a `relPath` can also be found by that path and by the profile.
    const texts = [node.displayName || node.name, ...(relPath === undefined ? [] : [relPath, profile])];
    return (
      (!matcher || texts.some((text) => matcher.matches(text))) &&
      !ancestors.some(({ id }) => collapsed.has(id))
    );
  });
}

/**
 * Arrow keys move the focus between the buttons marked `data-environment`, the global one
 * included.
 */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-environment]')];
  const place = buttons.indexOf(event.target as HTMLElement);
  // The place is -1 when the key was pressed in the name field, which thus keeps its arrow keys.
  if (!step || place < 0) return;
  event.preventDefault();
  // Past either end there is no button, and the focus stays where it is.
  buttons[place + step]?.focus();
}

export function EnvTreeColumn({
  own,
  rows,
  selectedId,
  onSelect,
  renaming,
  onRename,
  onAdd,
}: EnvTreeColumnProps): ReactNode {
  const [filter, setFilter] = useState('');
  const [collapsed, setCollapsed] = useState(new Set<string>());
  /** Null outside select mode. */
  const [chosen, setChosen] = useState<Set<string> | null>(null);
  // What the open dialog asks about deleting: one row, or everything chosen. Null while none is
  // open.
  const [asked, setAsked] = useState<SourceRow | 'chosen' | null>(null);
  const globals = useRuntimeSection(GLOBAL_RUNTIME).variables.length;
  const list = useRef<HTMLElement>(null);
  // Before the first paint, so that the list doesn't visibly jump. Reading through `getState`
  // doesn't subscribe the column to its own scrolling.
  useLayoutEffect(() => void list.current?.scrollTo({ top: useEnvEditorStore.getState().treeScrollTop }), []);

  // The filter rests during a rename: a new or copied environment that doesn't match it would have
  // no row, and so no name field.
  const shown = filterRows(rows, renaming ? '' : filter, collapsed);
  const ownRows = shown.filter(({ source }) => source === own);
  const edit = (change: (tree: EditorTree) => EditorTree) => commitTree(own.key, change);
  const remove = (ids: string[]) => {
    // Each step works on the tree that the previous one left. An empty list in place of a node
    // removes it.
    edit((tree) => ids.reduce((left, id) => replaceEnvNode(left, id, () => []), tree));
    setAsked(null);
    // Select mode stays on with nothing chosen, so no deleted id is left in the set; outside it,
    // null stays null.
    setChosen(chosen && new Set());
  };
  const actOn = (action: TreeAction, row: SourceRow) => {
    const { id, name, displayName } = row.node;
    if (action === 'select') onSelect(id);
    else if (action === 'rename') onRename({ id, initial: name });
    else if (action === 'toggleCollapse') setCollapsed(toggledIn(collapsed, id));
    else if (action === 'toggleChosen') setChosen(toggledIn(chosen ?? new Set(), id));
    else if (action === 'toggleHidden') edit((tree) => toggleEnvHidden(tree, row));
    else if (action === 'delete') setAsked(row);
    else if (action === 'addChild') {
      // The rows below a collapsed parent aren't drawn, so the new child's name field would not
      // appear.
      if (collapsed.has(id)) setCollapsed(toggledIn(collapsed, id));
      onAdd(id);
    } else {
      // The name has to be unique among the siblings: the children of the nearest ancestor, or the
      // top level if there is none. A copy of `dev` asks for `dev-copy`.
      const copyName = uniqueEnvName(row.ancestors.at(-1)?.children ?? own.draft.tree, `${name}-copy`);
      const copy = {
        ...withFreshIds(row.node),
        name: copyName,
        displayName: displayName && `${displayName} (copy)`,
      };
      // Puts the copy right behind its original, on the same level.
      edit((tree) => replaceEnvNode(tree, id, (node) => [node, copy]));
      onRename({ id: copy.id, initial: copyName });
    }
  };
  // `act` stays the same function over all renders. Without this ref it would go on using the
  // rows, draft and sets of the first one.
  const newest = useRef({ rows, actOn });
  newest.current = { rows, actOn };
  const act = useCallback((action: TreeAction, id: string) => {
    const row = newest.current.rows.find(({ node }) => node.id === id);
    if (row) newest.current.actOn(action, row);
  }, []);
  /** The row that a first click hit. It changes the rows' heights, so that the second may hit another. */
  const clickedId = useRef<string>(undefined);
  // Runs in the capture phase, before the row's own click handler, and so can still keep a click
  // from it.
  const followClick = (event: MouseEvent<HTMLElement>) => {
    const row = (event.target as Element).closest<HTMLElement>('[data-environment]');
    const id = row?.dataset.environment;
    // `detail` counts quick clicks in a row. If the first hits row A and the layout then moves B
    // under the pointer, the second comes with 2 and B's id, and is stopped: A stays selected, and
    // the double click renames A.
    if (event.detail < 2) clickedId.current = id;
    else if (clickedId.current && id !== clickedId.current) event.stopPropagation();
  };
  const renameClicked = () => {
    const row = rows.find(({ node }) => node.id === clickedId.current);
    if (row && canRename(row)) actOn('rename', row);
  };
  // After a key the focus goes back to the row; after anything else it stays where the user has
  // put it.
  const endRenaming = (id: string, isByKey: boolean) => {
    // The row's button takes the field's place only once React has rendered this, which is why the
    // focus is set in a microtask.
    onRename(null);
    if (isByKey)
      queueMicrotask(() => list.current?.querySelector<HTMLElement>(`[data-environment="${id}"]`)?.focus());
  };

  const drawRow = (row: SourceRow) => {
    const { id } = row.node;
    // The row being renamed is drawn as a name field at the same indent, all others as plain rows.
    if (renaming?.id !== id) {
      return (
        <EnvTreeRow
          key={id}
          row={row}
          isSelected={id === selectedId}
          isCollapsed={collapsed.has(id)}
          isChosen={chosen?.has(id)}
          act={act}
        />
      );
    }
    const commit = (text: string, isByKey: boolean) => {
      edit((tree) => commitEnvRename(tree, id, text));
      endRenaming(id, isByKey);
    };
    return (
      <div key={id} style={indentOf(row)} className="pr-1">
        <NameField
          label="Environment name"
          initial={renaming.initial}
          className="w-full"
          onCommit={commit}
          onCancel={() => endRenaming(id, true)}
        />
      </div>
    );
  };

  return (
    <div className="flex h-full flex-col bg-panel">
      <div className="grid grid-cols-[minmax(0,1fr)_auto] items-center gap-1 p-1.5">
        <SearchField placeholder="Filter environments..." value={filter} onChange={setFilter} />
        <DropdownMenu.Root modal={false}>
          <DropdownMenu.Trigger asChild>
            <IconButton label="More">
              <Ellipsis size={14} />
            </IconButton>
          </DropdownMenu.Trigger>
          <DropdownMenu.Portal>
            <DropdownMenu.Content align="end" className={classes(menuClasses.panel, 'min-w-28')}>
              <DropdownMenu.Item
                className={menuClasses.row}
                onSelect={() => setChosen(chosen ? null : new Set())}
              >
                Select
              </DropdownMenu.Item>
            </DropdownMenu.Content>
          </DropdownMenu.Portal>
        </DropdownMenu.Root>
      </div>
      <nav
        ref={list}
        aria-label="Environments"
        className="min-h-0 flex-1 overflow-y-auto"
        onKeyDown={moveFocus}
        onClickCapture={followClick}
        onDoubleClick={renameClicked}
        onScroll={({ currentTarget }) =>
          useEnvEditorStore.setState({ treeScrollTop: currentTarget.scrollTop })
        }
      >
        <button
          type="button"
          data-environment={GLOBAL_RUNTIME}
          aria-current={selectedId === GLOBAL_RUNTIME}
          className={classes(
            'mb-1 flex h-6 w-full items-center gap-1.5 px-2 -outline-offset-1',
            selectedId === GLOBAL_RUNTIME ? 'bg-active' : 'hover:bg-hover',
          )}
          onClick={() => onSelect(GLOBAL_RUNTIME)}
        >
          <Globe size={13} className="shrink-0 text-text-muted" />
          <span className="mr-auto truncate">Global Runtime</span>
          {selectedId !== GLOBAL_RUNTIME && globals > 0 && (
            <span className="text-xs text-text-muted">{globals}</span>
          )}
        </button>
        {chosen && ownRows.length > 0 && (
          // biome-ignore lint/a11y/noLabelWithoutControl: `SelectAll` is its checkbox
          <label className="flex h-6 items-center gap-1.5 px-1.5 text-sm text-text-muted">
            <SelectAll all={ownRows.map(({ node }) => node.id)} selected={chosen} onSelect={setChosen} />
            Select all
          </label>
        )}
        {ownRows.map(drawRow)}
        {ownRows.length === 0 && <p className="px-2 py-1 text-text-muted">No environments</p>}
        {shown.length > ownRows.length && (
          <>
            <h3 className="px-2 pt-3 pb-1 text-xs text-text-muted">Other projects in this workspace</h3>
            {shown.slice(ownRows.length).map(drawRow)}
          </>
        )}
      </nav>
      {chosen && chosen.size > 0 && (
        <div className="flex flex-wrap items-center gap-1 border-t border-border p-1.5">
          <span className="mr-auto">{chosen.size} selected</span>
          <Button look="danger" className="h-6 px-2" onClick={() => setAsked('chosen')}>
            Delete
          </Button>
          <IconButton label="Leave select mode" onClick={() => setChosen(null)}>
            <X size={13} />
          </IconButton>
        </div>
      )}
      <Button className="m-1.5 px-1 text-sm" disabled={own.problems.length > 0} onClick={() => onAdd()}>
        <Plus size={13} className="shrink-0" />
        New Environment
      </Button>
      {asked === 'chosen' && chosen && (
        <ConfirmDialog
          title="Delete environments"
          message={`Delete ${chosen.size} selected environment${plural(chosen.size)}? This also removes all child environments.`}
          confirmLabel="Delete"
          variant="danger"
          onCancel={() => setAsked(null)}
          onConfirm={() => remove([...chosen])}
        />
      )}
      {asked && asked !== 'chosen' && (
        <ConfirmDeleteDialog
          message={`Delete environment "${asked.node.displayName || asked.node.name}"?`}
          onCancel={() => setAsked(null)}
          onConfirm={() => remove([asked.node.id])}
        />
      )}
    </div>
  );
}
