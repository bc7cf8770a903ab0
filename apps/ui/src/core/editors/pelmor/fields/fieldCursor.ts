import type { LineField } from '@pelmor/sdk/ui';
import type { Node } from '@tiptap/pm/model';
import { TextSelection, type Transaction } from '@tiptap/pm/state';

export const fieldOf = (node: Node | null | undefined): LineField | undefined => node?.type.spec.field;

/** Selects all text of the field at a position. */
export function selectField(tr: Transaction, pos: number): Transaction {
  const size = tr.doc.nodeAt(pos)?.content.size ?? 0;
  return tr.setSelection(TextSelection.create(tr.doc, pos + 1, pos + 1 + size));
}

/** From the cursor's field to the end of the next one; false when none follows. */
export function goToNextField(tr: Transaction): boolean {
  const pos = tr.selection.$from.after();
  const next = tr.doc.nodeAt(pos);
  if (!next || !fieldOf(next)) return false;
  if (fieldOf(next)?.role === 'method') selectField(tr, pos);
  else tr.setSelection(TextSelection.create(tr.doc, pos + next.nodeSize - 1));
  return true;
}
