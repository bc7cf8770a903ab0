import { type Editor, Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { PluginKey, Selection, type Transaction } from '@tiptap/pm/state';
import { Decoration } from '@tiptap/pm/view';
import { selectPlaceToType } from '../schema/placeToType';
import { moveToNextStop } from '../selection/moveToNextStop';
import { blockDecorations } from '../views/blockDecorations';
import { fieldOf, goToNextField, selectField } from './fieldCursor';
import { methodChoices } from './methodChoices';
import './lineFields.css';

function colorMethod(field: Node, pos: number): Decoration {
  const word = /^\s*([a-z]+)\s*$/i.exec(field.textContent)?.[1]?.toLowerCase() ?? 'other';
  const style = `color: var(--http-${word}, var(--syntax-tag))`;
  return Decoration.node(pos, pos + field.nodeSize, { style });
}

const MOST_BREAKS = 50;

/** The browser breaks an address after "?" and "-", but not after a slash or a colon. */
function breakAddress(field: Node, pos: number): Decoration[] {
  const signs = [...field.textContent.slice(0, 5000).matchAll(/[/:](?=[^/])/g)].slice(0, MOST_BREAKS);
  return signs.map(({ index }) =>
    Decoration.inline(pos + 1 + index, pos + 2 + index, { class: 'may-break-after' }),
  );
}

/** A shorter one has room in the narrowest table. */
const isLongInCell = (text: Node, parent: Node | null): boolean =>
  parent?.type.spec.tableRole === 'cell' && text.content.size > 'application/json'.length;

function decorateFields(block: Node, pos: number): Decoration[] {
  const decorations: Decoration[] = [];
  block.descendants((child, offset, parent) => {
    const role = fieldOf(child)?.role;
    const start = pos + 1 + offset;
    if (role === 'method') decorations.push(colorMethod(child, start));
    if (role === 'address' || isLongInCell(child, parent)) decorations.push(...breakAddress(child, start));
    return !child.isTextblock;
  });
  return decorations;
}

function goBelow(tr: Transaction): boolean {
  selectPlaceToType(tr, tr.selection.$from.after(-1));
  return true;
}

function goToPreviousField(tr: Transaction): boolean {
  const pos = tr.selection.$from.before();
  const previous = tr.doc.resolve(pos).nodeBefore;
  if (previous && fieldOf(previous)) selectField(tr, pos - previous.nodeSize);
  return Boolean(fieldOf(previous));
}

/** At the start of a field: on to the end of the one before; a line without any text is deleted. */
function pressBackspace(tr: Transaction): boolean {
  const { $from, empty } = tr.selection;
  if (!empty || $from.parentOffset > 0) return false;
  const line = $from.node(-1);
  if ($from.index(-1) > 0) tr.setSelection(Selection.near(tr.doc.resolve($from.before()), -1));
  else if (line.textContent === '' && line.children.every(fieldOf)) {
    tr.delete($from.before(-1), $from.after(-1));
    selectPlaceToType(tr, $from.before(-1));
  }
  return true;
}

const inField =
  (change: (tr: Transaction, editor: Editor) => boolean) =>
  ({ editor }: { editor: Editor }): boolean => {
    const { tr } = editor.state;
    if (!fieldOf(tr.selection.$from.parent) || !change(tr, editor)) return false;
    if (tr.selectionSet) editor.view.dispatch(tr.scrollIntoView());
    return true;
  };

const pressEnter = inField((tr, { view }) => {
  const { $from } = tr.selection;
  if (goToNextField(tr)) return true;
  return tr.doc.resolve($from.after()).nodeAfter ? moveToNextStop(view, $from.after(), 1) : goBelow(tr);
});

/** The keys and colours of a request's method and address, whichever plugin they are from. */
export const lineFields = Extension.create({
  name: 'lineFields',
  addKeyboardShortcuts: () => ({
    Enter: pressEnter,
    'Shift-Enter': pressEnter,
    Space: inField((tr) => fieldOf(tr.selection.$from.parent)?.role === 'method' && goToNextField(tr)),
    Tab: inField(goToNextField),
    'Shift-Tab': inField(goToPreviousField),
    Backspace: inField(pressBackspace),
  }),
  addProseMirrorPlugins() {
    const decorations = blockDecorations({ key: new PluginKey('lineFields'), decorate: decorateFields });
    return [decorations, ...methodChoices(this.editor)];
  },
});
