/*
 * Defines a block that wraps exactly one table, and gives it a header with a button for a further
 * column. The header counts the cells of the table's first row to decide whether to offer the
 * button. The button then works through the editor's selection, because the table commands act on
 * the cell that holds the caret.
 */
import { Node } from '@tiptap/core';
import { Selection } from '@tiptap/pm/state';
import type { ReactNode } from 'react';
import { blockHelpRegistry } from '../../../../plugins/blockRegistries';
import { BlockAction } from '../blocks/BlockAction';
import { RequestBlockHeader } from '../blocks/RequestBlockHeader';
import { coreAttributes } from '../schema/coreAttributes';
import { type BlockViewProps, blockView } from '../views/blockView';
import { RuntimeVariablesHelp } from './RuntimeVariablesHelp';

// Registered on import, so this module must be loaded before the help is looked up.
blockHelpRegistry.setDefault('runtime-variables', RuntimeVariablesHelp);

function addDescriptionColumn({ editor, node, getPos }: BlockViewProps): void {
  const pos = getPos();
  const row = node.firstChild?.firstChild;
  if (pos === undefined || !row) return;
  // The table starts at `pos + 1` and its first row at `pos + 2`, so this position lies just
  // inside the row's end. With the block at 0 and a row of size 10, the row spans 2 to 12 and the
  // position is 11. Searching backwards from there finds the last cell, and the new column goes
  // after it.
  editor
    .chain()
    .command(({ tr }) => Boolean(tr.setSelection(Selection.near(tr.doc.resolve(pos + 1 + row.nodeSize), -1))))
    .addColumnAfter()
    .run();
  // Moves the caret from the old last cell into the new one beside it.
  editor.commands.goToNextCell();
  editor.view.focus();
}

function Header(props: BlockViewProps): ReactNode {
  const { editor, node } = props;
  const columns = node.firstChild?.firstChild?.childCount ?? 0;
  // A table with three columns is full, and an imported block isn't changed here.
  const canAddColumn = editor.isEditable && !node.attrs.importedFrom && (columns === 1 || columns === 2);
  return (
    <RequestBlockHeader
      title="Runtime Variables"
      blockType="runtime-variables"
      importedDocumentId={node.attrs.importedFrom}
      actions={
        canAddColumn && <BlockAction onClick={() => addDescriptionColumn(props)}>+ Description</BlockAction>
      }
    />
  );
}

/** A table whose rows name variables, and say what to capture for them from the section's response. */
export const runtimeVariables = Node.create({
  name: 'runtime-variables',
  group: 'block',
  content: 'table',
  // Backspace below it would join prose to its last cell.
  isolating: true,
  addAttributes: () => coreAttributes('runtime-variables'),
  // This hook is called for other node types too, so the name decides which one gets the column
  // labels.
  extendNodeSchema: ({ name }) =>
    name === 'runtime-variables' ? { columns: { labels: ['Key', 'Value', 'Description'] } } : {},
  parseHTML: () => [{ tag: 'runtime-variables' }],
  renderHTML: ({ HTMLAttributes }) => ['runtime-variables', HTMLAttributes, 0],
  addNodeView: () => blockView({ Header }),
});
