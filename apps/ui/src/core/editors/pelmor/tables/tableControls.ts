import type { EditorView } from '@tiptap/pm/view';
import { shortcutLabel } from '../../../commands/keyboardShortcuts';
import { findTableCursor } from './tableCursor';

type GetPos = () => number | undefined;

const TOGGLE_KEY = shortcutLabel('ToggleRow');

function create(tag: string, attributes: Record<string, string>, text = ''): HTMLElement {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
  element.textContent = text;
  return element;
}

export function createLabelRow(hasRequired: boolean, labels: string[]): HTMLElement {
  const row = create('tr', { 'data-request-table-labels': '' });
  const enabled = create('th', { class: 'toggle-column' });
  enabled.append(create('span', { class: 'sr-only' }, 'Enabled'));
  row.append(enabled);
  if (hasRequired) {
    const title = "When selected, fail the request if one of this row's variables cannot be resolved";
    row.append(create('th', { class: 'required-column', title }, 'Required'));
  }
  row.append(...labels.map((label) => create('th', {}, label)));
  return row;
}

/** Flips a flag of the row that a switch stands in, and gives the row's position. */
function flip(view: EditorView, pos: number | undefined, flag: string): number | null {
  if (pos === undefined || !view.editable) return null;
  const cursor = findTableCursor(view.state.doc.resolve(pos));
  if (!cursor || cursor.isImported) return null;
  view.dispatch(view.state.tr.setNodeAttribute(pos - 1, flag, !cursor.row.attrs[flag]));
  return pos - 1;
}

function onPress(cell: HTMLElement, act: () => void): void {
  cell.addEventListener('mousedown', (event) => {
    // The editor keeps its selection.
    event.preventDefault();
    if (event.button === 0) act();
  });
}

export function createEnableToggle(view: EditorView, getPos: GetPos, isEnabled: boolean): HTMLElement {
  const cell = create('td', {
    class: 'toggle-column',
    'data-row-toggle': '',
    role: 'checkbox',
    'aria-checked': String(isEnabled),
    'aria-label': 'Enabled',
    title: `${isEnabled ? 'Disable row' : 'Enable row'} (${TOGGLE_KEY})`,
  });
  onPress(cell, () => flip(view, getPos(), 'disabled'));
  return cell;
}

function requiredTitle(isRequired: boolean, isEnabled: boolean): string {
  if (!isEnabled) return 'Row is disabled — enable it to change Required';
  return isRequired
    ? 'Required: fail the request if a variable is unresolved'
    : 'Optional: omit this row if a variable is unresolved';
}

export function createRequiredToggle(
  view: EditorView,
  getPos: GetPos,
  isRequired: boolean,
  isEnabled: boolean,
): HTMLElement {
  const cell = create('td', {
    class: 'required-column',
    'data-row-required': String(isRequired),
    role: 'checkbox',
    'aria-checked': String(isRequired),
    'aria-disabled': String(!isEnabled),
    'aria-label': 'Require all variables in this row to resolve',
    tabindex: isEnabled && view.editable ? '0' : '-1',
    title: requiredTitle(isRequired, isEnabled),
  });
  const toggle = () => (isEnabled ? flip(view, getPos(), 'omitIfUnresolved') : null);
  onPress(cell, toggle);
  cell.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') view.focus();
    if ((event.key !== 'Enter' && event.key !== ' ') || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    const rowPos = toggle();
    // The switch is drawn anew, and would take the focus with it.
    const row = rowPos === null ? null : view.nodeDOM(rowPos);
    if (row instanceof Element) row.querySelector<HTMLElement>('[data-row-required]')?.focus();
  });
  return cell;
}
