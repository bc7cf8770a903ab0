import type { BlockKit, BlockViewProps } from '@pelmor/sdk/ui';
import type { Node } from '@tiptap/pm/model';
import { TextSelection } from '@tiptap/pm/state';

const isEmpty = (cell: Node | null) => cell?.childCount === 1 && cell.firstChild?.childCount === 0;

/** Asks for a file, which goes into an empty value, that of the cursor's row first, or else into a new row. */
export async function addFileToForm(kit: BlockKit, { editor, getPos }: BlockViewProps): Promise<void> {
  const file = await kit.chooseFile();
  const pos = editor.isDestroyed ? undefined : getPos();
  if (!file || pos === undefined) return;
  const { tr, schema, selection } = editor.state;
  const table = tr.doc.nodeAt(pos + 1);
  if (!table) return;

  const free: { from: number; to: number }[] = [];
  table.forEach((row, offset) => {
    const from = pos + 2 + offset;
    if (isEmpty(row.maybeChild(1))) free.push({ from, to: from + row.nodeSize });
  });
  let rowPos = (free.find(({ from, to }) => from < selection.from && selection.from < to) ?? free[0])?.from;
  if (rowPos === undefined) {
    rowPos = pos + table.nodeSize;
    const cells = Array.from({ length: Math.max(2, table.child(0).childCount) }, () => '');
    tr.insert(rowPos, schema.nodeFromJSON(kit.table([cells])).content);
  }
  // A row without a key isn't sent.
  if (isEmpty(tr.doc.nodeAt(rowPos + 1))) tr.insertText('file', rowPos + 3);
  const value = rowPos + 3 + (tr.doc.nodeAt(rowPos + 1)?.nodeSize ?? 0);
  tr.insert(value, schema.node('fileLink', { ...file }));
  editor.view.focus();
  editor.view.dispatch(tr.setSelection(TextSelection.create(tr.doc, value + 1)));
}
