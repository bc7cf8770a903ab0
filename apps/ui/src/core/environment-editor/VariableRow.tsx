/*
 * Draws the lines of the variables table: an editable row, a read-only inherited one, and the form
 * that adds a new one. An editable row keeps only whether it is revealed and whether it asks
 * before deleting; its edits go up through `RowActions` with the variable's id and return as a new
 * `entry`. The form keeps its text in a store by project instead, so that text outlasts the form.
 */
import { CornerLeftUp, Eye, EyeOff, Lock, LockOpen, Trash2, TriangleAlert } from 'lucide-react';
import {
  type ClipboardEvent,
  type ComponentProps,
  type KeyboardEvent,
  memo,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react';
import { Button, IconButton } from '../elements/Button';
import { ConfirmDeleteDialog } from '../elements/ConfirmDialog';
import { classes } from '../elements/classes';
import { useActiveProject } from '../project/useAppState';
import { type EditorVariable, type InheritedVariable, valueText } from './editorTree';
import { Checkbox, CopyButton, FIELD, ON_HOVER } from './parts';
import { changeAddRow, EMPTY_ENTRY, useEnvEditorStore } from './useEnvEditorStore';

/**
 * Has one length for all values, so it doesn't tell how long the hidden one is.
 */
const MASK = '••••••••••••';
/**
 * In pixels, and equal to the `h-[30px]` in `COLUMNS`. The table multiplies by this number to
 * place rows, so changing one without the other shifts them.
 */
export const ROW_HEIGHT = 30;
/** Beside an open response panel, the visibility is an icon. */
export const COLUMNS =
  'group grid h-[30px] grid-cols-[28px_minmax(0,2fr)_minmax(0,3fr)_76px_52px] items-center border-b border-ui-border-subtle @max-[34em]:grid-cols-[24px_minmax(0,2fr)_minmax(0,4fr)_24px_48px]';
/**
 * One pixel lower than the row, whose bottom border takes the last one.
 */
const CELL = 'h-[29px] min-w-0 flex-1 bg-transparent px-2 font-mono text-sm -outline-offset-1';

/**
 * The label names the present state, not what a click does; the caller flips it. The open lock of
 * a public variable appears only in the narrow layout, where the word is left to screen readers.
 */
function VisibilityButton({ isPrivate, onClick }: { isPrivate: boolean; onClick(): void }): ReactNode {
  const label = isPrivate ? 'Private' : 'Public';
  return (
    <button
      type="button"
      title={label}
      className={classes(
        'flex h-6 w-[72px] shrink-0 items-center gap-1 rounded px-1.5 text-sm hover:bg-hover @max-[34em]:w-6',
        isPrivate ? 'text-warning' : 'text-text-muted',
      )}
      onClick={onClick}
    >
      {isPrivate ? (
        <Lock size={11} className="shrink-0" />
      ) : (
        <LockOpen size={11} className="hidden shrink-0 @max-[34em]:block" />
      )}
      <span className="@max-[34em]:sr-only">{label}</span>
    </button>
  );
}

/** A copied line brings its end along, which nobody would see in the field. */
function pasteLine(event: ClipboardEvent): void {
  // Matches a single line with nothing but line breaks after it: "abc\n" gives "abc". Both "abc"
  // and "a\nb" fail to match and are left to the browser's own paste.
  const [, line] = /^([^\r\n]*)[\r\n]+$/.exec(event.clipboardData.getData('text/plain')) ?? [];
  if (line === undefined) return;
  event.preventDefault();
  // Replaces the selection and fires an input event, so `onChange` gets the text as if it had been
  // typed.
  document.execCommand('insertText', false, line);
}

/** An `input` would drop the line breaks of a pasted key, and of a value that was written by hand. */
const ValueField = ({ className, onKeyDown, ...properties }: ComponentProps<'textarea'>): ReactNode => (
  <textarea
    placeholder="value"
    spellCheck={false}
    wrap="off"
    className={classes(className, 'resize-none overflow-hidden')}
    onPaste={pasteLine}
    onKeyDown={(event) => {
      // Keeps a typed line break out of the value. `onKeyDown` is taken out of `properties` above,
      // as the spread below would otherwise replace this handler.
      if (event.key === 'Enter') event.preventDefault();
      onKeyDown?.(event);
    }}
    {...properties}
  />
);

/**
 * Rows pass ids, so one object serves the whole table. It has to stay the same object between
 * renders, or the `memo` around `VariableRow` has no effect.
 */
export interface RowActions {
  change(id: string, changed: Partial<EditorVariable>): void;
  remove(id: string): void;
  /**
   * Adds at the end of the list, not below the row that asked.
   */
  addNext(): void;
  toggle(id: string): void;
}

interface VariableRowProps {
  entry: EditorVariable;
  isSelected: boolean;
  isHighlighted: boolean;
  /** Its key is blank, or another row has it. */
  isHeld: boolean;
  actions: RowActions;
}

/**
 * An edit makes a new object of the changed variable alone, so rows whose props stay the same
 * aren't drawn again while the user types in another.
 */
export const VariableRow = memo(function VariableRow({
  entry,
  isSelected,
  isHighlighted,
  isHeld,
  actions,
}: VariableRowProps): ReactNode {
  const { id, key, isPrivate } = entry;
  // Lasts as long as the row is mounted: one that is scrolled out of the virtual list comes back
  // masked.
  const [isRevealed, setIsRevealed] = useState(false);
  const [isAsking, setIsAsking] = useState(false);
  const text = valueText(entry.value);
  // Where there is no value, the mask would show one.
  const isMasked = isPrivate && !isRevealed && text !== '';
  // A held row has a blank key or a taken one, so a key that isn't blank must be taken.
  const isDouble = isHeld && key.trim() !== '';
  // A blank key with the value "x" gets the second message. With no value either there is nothing
  // to lose, and the row shows no warning.
  const problem = isDouble
    ? 'Not saved: another variable has this key'
    : isHeld && text && 'Not saved: it needs a key';
  return (
    <div
      data-variable-id={id}
      className={classes(
        COLUMNS,
        'hover:bg-hover',
        isHighlighted && 'outline -outline-offset-1 outline-accent',
      )}
    >
      <Checkbox
        label={`Select ${key}`}
        className={classes('justify-self-center', ON_HOVER)}
        checked={isSelected}
        onChange={() => actions.toggle(id)}
      />
      <div className="flex items-center">
        <input
          aria-label="Key"
          aria-invalid={Boolean(problem)}
          placeholder="KEY"
          spellCheck={false}
          value={key}
          className={classes(CELL, isDouble && 'text-error')}
          onChange={({ target }) => actions.change(id, { key: target.value })}
          onKeyDown={({ key }) => key === 'Enter' && actions.addNext()}
        />
        {problem && (
          <span role="img" aria-label={problem} title={problem}>
            <TriangleAlert size={13} className="text-error" />
          </span>
        )}
      </div>
      <div className="flex items-center pr-1.5">
        <ValueField
          aria-label={`Value of ${key}`}
          readOnly={isMasked}
          value={isMasked ? MASK : text}
          className={classes(CELL, 'leading-[29px]')}
          onChange={({ target }) => {
            // It was empty or revealed, and must not be masked below the user's hands.
            setIsRevealed(isPrivate);
            // Whatever type the value had before, an edit leaves a string.
            actions.change(id, { value: target.value });
          }}
        />
        {isPrivate && (
          <IconButton
            label={isMasked ? 'Reveal value' : 'Mask value'}
            onClick={() => setIsRevealed(!isRevealed)}
          >
            {isMasked ? <Eye size={13} /> : <EyeOff size={13} />}
          </IconButton>
        )}
      </div>
      <VisibilityButton isPrivate={isPrivate} onClick={() => actions.change(id, { isPrivate: !isPrivate })} />
      <span className="flex">
        <CopyButton text={text} />
        <IconButton label={`Delete ${key}`} className={ON_HOVER} onClick={() => setIsAsking(true)}>
          <Trash2 size={13} />
        </IconButton>
      </span>
      {isAsking && (
        <ConfirmDeleteDialog
          message={`Delete variable "${key}"?`}
          onCancel={() => setIsAsking(false)}
          onConfirm={() => actions.remove(id)}
        />
      )}
    </div>
  );
});

/**
 * Takes no actions, and the mask of a private value can't be lifted here.
 */
export function InheritedRow({
  entry: { key, value, isPrivate, fromPath },
}: {
  entry: InheritedVariable;
}): ReactNode {
  // Names the nearest ancestor that gives the variable a value, by its own name and not its dotted
  // path.
  const origin = `Inherited from "${fromPath}"`;
  return (
    <div className={classes(COLUMNS, 'font-mono text-sm text-text-muted select-text')}>
      <span role="img" aria-label={origin} title={origin} className="justify-self-center">
        <CornerLeftUp size={13} />
      </span>
      <span className="truncate px-2">{key}</span>
      <span className="truncate px-2">{isPrivate ? MASK : valueText(value)}</span>
      {isPrivate && <Lock size={11} aria-label="Private" className="ml-1.5" />}
    </div>
  );
}

/**
 * The text waits in the store, where `addWaitingEntries` finds it if the tab is saved before Add
 * is pressed.
 */
export function AddVariableRow({
  onAdd,
  highlight,
}: {
  onAdd(entry: typeof EMPTY_ENTRY): void;
  highlight: { varKey: string } | null;
}): ReactNode {
  const project = useActiveProject() ?? '';
  const entry = useEnvEditorStore(({ addRows }) => addRows[project]?.entry) ?? EMPTY_ENTRY;
  const keyField = useRef<HTMLInputElement>(null);
  const valueField = useRef<HTMLTextAreaElement>(null);
  // An offered key already stands in the form, so the focus goes on to the value. The store is
  // read here and not subscribed to, as only a new highlight or project may move the focus.
  useEffect(() => {
    const row = useEnvEditorStore.getState().addRows[project];
    if (row?.isOffered && row.entry.key === highlight?.varKey) valueField.current?.focus();
  }, [project, highlight]);
  // Any edit ends the offer. Given `EMPTY_ENTRY`, it overwrites all the fields and so empties the
  // form.
  const change = (changed: Partial<typeof EMPTY_ENTRY>) =>
    changeAddRow(project, { entry: { ...entry, ...changed }, isOffered: false });
  // The focus returns to the key in either case: a blank one has to be filled in, and after adding
  // the next can be typed. With a blank key nothing is added and the typed value stays.
  const add = () => {
    keyField.current?.focus();
    if (!entry.key.trim()) return;
    onAdd({ ...entry, key: entry.key.trim() });
    change(EMPTY_ENTRY);
  };
  const field = (name: 'key' | 'value', grows: string) => ({
    'aria-label': `New ${name}`,
    spellCheck: false,
    value: entry[name],
    className: classes(FIELD, 'w-20 font-mono text-sm', grows),
    // While an input method is composing, Enter accepts its suggestion and must not add the
    // variable.
    onKeyDown: (event: KeyboardEvent) => event.key === 'Enter' && !event.nativeEvent.isComposing && add(),
  });
  return (
    <div className="flex flex-wrap items-center gap-1.5">
      <input
        ref={keyField}
        placeholder="NEW_VARIABLE"
        {...field('key', 'grow-2')}
        onChange={({ target }) => change({ key: target.value })}
      />
      <ValueField
        ref={valueField}
        {...field('value', 'grow-3 leading-[26px]')}
        onChange={({ target }) => change({ value: target.value })}
      />
      <VisibilityButton isPrivate={entry.isPrivate} onClick={() => change({ isPrivate: !entry.isPrivate })} />
      <Button look="secondary" onClick={add}>
        Add
      </Button>
    </div>
  );
}
