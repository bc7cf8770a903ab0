import { type OAuth2Credentials, type PelmBlock, parseAuthNode } from '@pelmor/sdk';
import type { BlockKit, BlockViewProps } from '@pelmor/sdk/ui';
import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { NodeSelection, Plugin, Selection, TextSelection, type Transaction } from '@tiptap/pm/state';
import { CellSelection } from '@tiptap/pm/tables';
import { hasRow, kindOf, rowsOf } from './authKinds';

export const nameOf = (row: Node): string => row.firstChild?.textContent.trim() ?? '';

export function oauth2Of(block: Node): OAuth2Credentials | undefined {
  const auth = parseAuthNode({ type: 'doc', content: [block.toJSON() as PelmBlock] });
  return auth?.type === 'oauth2' ? auth.config : undefined;
}

/** Selects the value of the row at a position. */
function selectValue(tr: Transaction, rowPos: number): void {
  const row = tr.doc.nodeAt(rowPos);
  const from = rowPos + 1 + (row?.firstChild?.nodeSize ?? 0);
  const to = from + (row?.maybeChild(1)?.nodeSize ?? 0);
  tr.setSelection(TextSelection.between(tr.doc.resolve(from + 1), tr.doc.resolve(to - 1)));
}

/** Sets the kind, or the grant, and writes the rows that go with it. Values of the same key stay. */
export function changeAuth(kit: BlockKit, { editor, getPos }: BlockViewProps, attributes: object): void {
  const pos = editor.isDestroyed ? undefined : getPos();
  const old = pos === undefined ? null : editor.state.doc.nodeAt(pos);
  if (pos === undefined || !old) return;
  const { tr, schema } = editor.state;
  const changed = old.type.create({ ...old.attrs, ...attributes });
  const wanted = Object.entries(rowsOf(kindOf(changed), oauth2Of(changed)?.grantType));
  const oldRows = old.firstChild?.children ?? [];
  const rows = schema.nodeFromJSON(kit.table(wanted)).children.map((row) => {
    const value = oldRows.findLast((other) => nameOf(other) === nameOf(row))?.maybeChild(1);
    return value?.textContent ? row.copy(row.content.replaceChild(1, value)) : row;
  });
  const table = wanted.length > 0 ? schema.node('table', null, rows) : null;
  tr.replaceWith(pos, pos + old.nodeSize, old.type.create(changed.attrs, table));
  if (table) {
    const empty = Math.max(
      0,
      rows.findIndex((row) => row.child(1).textContent === ''),
    );
    selectValue(tr, tr.doc.resolve(pos + 2).posAtIndex(empty));
    editor.view.focus();
  } else tr.setSelection(NodeSelection.create(tr.doc, pos));
  editor.view.dispatch(tr);
}

const isGiven = (block: Node, row: Node): boolean => row.childCount > 1 && hasRow(kindOf(block), nameOf(row));

/** Selected with their names, values would be replaced together with these. */
function leaveNamesOut(tr: Transaction, { $anchorCell, $headCell }: CellSelection): Transaction | null {
  const [anchor, head] = [$anchorCell, $headCell].map(($cell) => {
    const isName = $cell.node(1).type.name === 'auth' && $cell.index(3) === 0;
    return (
      $cell.pos + (isName && isGiven($cell.node(1), $cell.node(3)) ? ($cell.nodeAfter?.nodeSize ?? 0) : 0)
    );
  });
  if (anchor === $anchorCell.pos && head === $headCell.pos) return null;
  if (anchor !== head) return tr.setSelection(CellSelection.create(tr.doc, anchor ?? 0, head));
  // Backspace would delete the row of a whole cell. From its beginning, Shift and the right arrow take letters back.
  selectValue(tr, $headCell.before());
  return tr.setSelection(TextSelection.create(tr.doc, tr.selection.to, tr.selection.from));
}

/**
 * The names of a kind's rows can't be typed into: a cursor that comes there goes on to the nearest place in a value. Any
 * other name, which somebody wrote into the file, can be mended.
 */
export const keepOutOfNames = (kit: BlockKit, editor: Editor): Plugin =>
  new Plugin({
    appendTransaction(_changes, before, { tr, selection }) {
      if (selection instanceof CellSelection) return leaveNamesOut(tr, selection);
      const { $from, $to } = selection;
      if ($from.depth < 4 || $from.node(1).type.name !== 'auth' || $from.index(3) > 0) return null;
      const block = $from.node(1);
      if (!isGiven(block, $from.node(3)) || $from.sharedDepth($to.pos) < 2) return null;
      if (kit.isReadOnly({ editor, node: block })) return null;
      selectValue(tr, $from.before(3));
      if (!$from.sameParent($to)) return tr;
      const { from, to } = tr.selection;
      const { head } = before.selection;
      return tr.setSelection(Selection.near(tr.doc.resolve(Math.max(from, Math.min(head, to)))));
    },
  });

/** From the beginning of a value, past its name. */
export function leaveValue({ state, view }: Editor): boolean {
  const { tr, selection } = state;
  const { $from, empty } = selection;
  if (!empty || $from.parentOffset > 0 || $from.depth < 4 || $from.node(1).type.name !== 'auth') return false;
  if (!isGiven($from.node(1), $from.node(3))) return false;
  const previous = Selection.findFrom(tr.doc.resolve($from.before(3)), -1);
  // A selected block would go at the next Backspace.
  if (!(previous instanceof TextSelection)) return false;
  view.dispatch(tr.setSelection(previous).scrollIntoView());
  return true;
}

/** Tab and Enter go from value to value, and make no row after the last. */
export function goToValue(kit: BlockKit, { state, view }: Editor, direction: -1 | 1): boolean {
  const { tr, selection } = state;
  const { $from } = selection;
  if ($from.depth < 4 || $from.node(1).type.name !== 'auth') return false;
  const isInName = $from.index(3) === 0;
  const row = $from.index(2) + (isInName && direction > 0 ? 0 : direction);
  if (row < 0) return focusKind(view.nodeDOM($from.before(1)));
  if (row < $from.node(2).childCount) selectValue(tr, $from.posAtIndex(row, 2));
  else {
    const next = tr.doc.nodeAt($from.after(1));
    if (next?.type.name !== 'paragraph' || next.childCount > 0)
      tr.insert($from.after(1), kit.placeToType(state.schema));
    tr.setSelection(Selection.near(tr.doc.resolve($from.after(1))));
  }
  view.dispatch(tr.scrollIntoView());
  return true;
}

function focusKind(block: unknown): boolean {
  if (block instanceof Element) block.querySelector('button')?.focus();
  return true;
}
