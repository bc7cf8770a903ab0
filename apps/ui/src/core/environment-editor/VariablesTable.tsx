/*
 * Lists the inherited and own variables of one environment in a virtual list, with search,
 * selection and a form for new ones. Edits go through `actions`, which commit a changed tree to
 * the profile's draft, and the table draws what `row` then holds. Bringing a row into sight can
 * take several renders: an action or a highlight sets `target`, and an effect tries after each
 * render until the row is in the DOM.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import {
  type Dispatch,
  type ReactNode,
  type SetStateAction,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { matchesShortcut } from '../commands/keyboardShortcuts';
import { classes } from '../elements/classes';
import { focusedPanel } from '../focus/focusedPanel';
import { useActiveProject } from '../project/useAppState';
import {
  buildEnvTreeRows,
  type EditorVariable,
  type InheritedVariable,
  inheritedVariables,
  newId,
  replaceEnvNode,
  valueText,
} from './editorTree';
import { commitTree } from './environmentDrafts';
import { SearchField, SelectAll, SelectionBar, toggledIn } from './parts';
import { heldVariables } from './treeChanges';
import { changeAddRow, EMPTY_ENTRY } from './useEnvEditorStore';
import type { SourceRow } from './useEnvSources';
import {
  AddVariableRow,
  COLUMNS,
  InheritedRow,
  ROW_HEIGHT,
  type RowActions,
  VariableRow,
} from './VariableRow';

interface VariablesTableProps {
  row: SourceRow;
  /** The key of the variable that a click in a document led to. */
  highlight: { varKey: string } | null;
  /**
   * May hold ids that the search hides at the moment; deleting the selection removes those too.
   */
  selected: ReadonlySet<string>;
  onSelect: Dispatch<SetStateAction<Set<string>>>;
}

function useFindKey(focus: () => void): void {
  // Without a dependency list the listener is renewed after each render, so it calls the latest
  // `focus`.
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (!matchesShortcut('Find', event) || focusedPanel() !== 'main') return;
      // Otherwise the browser's own find would open as well.
      event.preventDefault();
      focus();
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  });
}

/** The inherited and the own variables of one environment. */
export function VariablesTable({ row, highlight, selected, onSelect }: VariablesTableProps): ReactNode {
  const { node, source } = row;
  const [search, setSearch] = useState('');
  const searchField = useRef<HTMLInputElement>(null);
  const scroller = useRef<HTMLDivElement>(null);
  /** A row to bring into sight once it is listed, and which of its fields then takes the focus. */
  const [target, setTarget] = useState<{ id: string; field?: string } | null>(null);
  const [editedId, setEditedId] = useState<string>();
  useFindKey(() => searchField.current?.focus());
  const project = useActiveProject() ?? '';
  // Records which draft and environment the add form belongs to, so that a save of the tab knows
  // where to put an entry still waiting there.
  useEffect(
    () => changeAddRow(project, { above: { draftKey: source.key, id: node.id } }),
    [project, source.key, node.id],
  );

  // Depends on ids and not on `node`, which is replaced with each edit, so the rows keep getting
  // the same object. `edit` works on the draft's variables at the time it runs, so quick edits
  // build on each other and not on an earlier render.
  const actions = useMemo(() => {
    const edit = (change: (variables: EditorVariable[]) => EditorVariable[]) =>
      commitTree(source.key, (tree) =>
        replaceEnvNode(tree, node.id, (found) => ({ ...found, variables: change(found.variables) })),
      );
    const removeAll = (ids: ReadonlySet<string>) => {
      edit((variables) => variables.filter(({ id }) => !ids.has(id)));
      // Ids of rows that are gone would otherwise stay in the selection.
      onSelect((before) => new Set([...before].filter((id) => !ids.has(id))));
    };
    const add = (entry: typeof EMPTY_ENTRY, field?: string) => {
      const id = newId();
      edit((variables) => [...variables, { id, ...entry }]);
      // Exempts the new row from the search, which an empty one could not match; it would never be
      // listed for `target` to find.
      setEditedId(id);
      setTarget({ id, field });
    };
    const ofRows: RowActions = {
      change: (id, changed) => {
        setEditedId(id);
        edit((variables) =>
          variables.map((variable) => (variable.id === id ? { ...variable, ...changed } : variable)),
        );
      },
      remove: (id) => removeAll(new Set([id])),
      addNext: () => add(EMPTY_ENTRY, '[aria-label="Key"]'),
      toggle: (id) => onSelect((before) => toggledIn(before, id)),
    };
    return { ...ofRows, add, removeAll };
  }, [source.key, node.id, onSelect]);

  const wanted = search.trim().toLowerCase();
  // The row that is being typed into stays, also when its text no longer matches.
  const matching = node.variables.filter(
    ({ id, key, value }) =>
      !wanted ||
      id === editedId ||
      [key, valueText(value)].some((text) => text.toLowerCase().includes(wanted)),
  );
  // Inherited variables come first and ignore the search, so "No matches" appears only where
  // nothing is inherited.
  const entries = [...inheritedVariables(row), ...matching];
  // Looked up by id, so a rename doesn't matter; undefined where the base lacks this environment.
  const base = buildEnvTreeRows(source.draft.base).find((found) => found.node.id === node.id)?.node;
  // Takes all variables and not just the matching ones, so a double counts even while the search
  // hides its twin.
  const held = heldVariables(node.variables, base?.variables);
  // Both paddings equal the sticky header's height: one makes room for it, the other keeps
  // `scrollToIndex` from leaving a row beneath it. For 100 entries the total is 30 + 3000 pixels.
  const rows = useVirtualizer({
    count: entries.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: 6,
    paddingStart: ROW_HEIGHT,
    scrollPaddingStart: ROW_HEIGHT,
  });
  // These are drawn in normal flow below a spacer that stands for the rows before them: if the
  // first has index 12, the spacer is 360 pixels high.
  const shown = rows.getVirtualItems();

  const highlightedId = highlight && node.variables.find(({ key }) => key === highlight.varKey)?.id;
  // The search is cleared because it could hide the highlighted row.
  useEffect(() => {
    if (!highlightedId) return;
    setSearch('');
    setTarget({ id: highlightedId, field: 'textarea' });
  }, [highlightedId]);
  // Runs after each render, as the row must first be listed and then be drawn by the virtual list
  // once scrolled to. Until then `target` stays for the next try; clearing it at the end leaves
  // later scrolling to the user.
  useEffect(() => {
    const index = entries.findIndex(({ id }) => id === target?.id);
    if (!target || index < 0) return;
    rows.scrollToIndex(index, { align: target.id === highlightedId ? 'center' : 'auto' });
    const drawn = scroller.current?.querySelector(`[data-variable-id="${target.id}"]`);
    if (!drawn) return;
    if (target.field) drawn.querySelector<HTMLElement>(target.field)?.focus();
    setTarget(null);
  });

  // A new search applies to the last edited row again.
  const changeSearch = (text: string) => {
    setSearch(text);
    setEditedId(undefined);
  };
  return (
    <>
      <SearchField
        ref={searchField}
        placeholder="Search variables..."
        value={search}
        onChange={changeSearch}
      />
      <AddVariableRow onAdd={actions.add} highlight={highlight} />
      <SelectionBar
        title="Delete variables"
        selected={selected}
        onSelect={onSelect}
        onDelete={() => actions.removeAll(selected)}
      />
      {entries.length === 0 && (
        <p className="py-8 text-center text-text-muted">
          {wanted ? `No matches for “${search.trim()}”` : 'No variables yet.'}
        </p>
      )}
      <div
        ref={scroller}
        hidden={entries.length === 0}
        className="min-h-24 overflow-auto rounded-md border border-ui-border-subtle"
      >
        <div className="min-w-80" style={{ height: rows.getTotalSize() }}>
          <div
            className={classes(
              COLUMNS,
              'sticky top-0 z-10 bg-block-header-bg text-xs font-semibold tracking-[.06em] text-text-muted uppercase',
            )}
          >
            <span className="flex justify-center">
              <SelectAll all={matching.map(({ id }) => id)} selected={selected} onSelect={onSelect} />
            </span>
            <span className="px-2">Key</span>
            <span className="px-2">Value</span>
            <span className="pl-1.5 @max-[34em]:sr-only">Visibility</span>
          </div>
          <div style={{ height: (shown[0]?.index ?? 0) * ROW_HEIGHT }} />
          {shown.map(({ index }) => {
            const entry = entries[index];
            if (!entry) return null;
            // Only inherited entries carry `fromPath`, which tells the two kinds apart.
            if ('fromPath' in entry)
              return <InheritedRow key={entry.id} entry={entry as InheritedVariable} />;
            return (
              <VariableRow
                key={entry.id}
                entry={entry}
                isSelected={selected.has(entry.id)}
                isHighlighted={entry.id === highlightedId}
                isHeld={held.has(entry.id)}
                actions={actions}
              />
            );
          })}
        </div>
      </div>
    </>
  );
}
