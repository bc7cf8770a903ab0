import { restorePreservedNodes } from '@pelmor/document';
import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { NodeSelection, Selection, TextSelection, type Transaction } from '@tiptap/pm/state';
import { toast } from 'sonner';
import { draftOf, loadedText } from '../../../drafts/openTexts';
import { saveTabById } from '../../../drafts/saveDocumentTab';
import { relativePath } from '../../../helpers/paths';
import { cachedProject } from '../../../project/useAppState';
import { isEmptyParagraph, placeToType } from '../schema/placeToType';
import { isSeparator, sectionAt } from '../sections/sections';
import { selectPlaceOfDeleted } from '../selection/BlockGap';
import { endOf, topLevelBlocks } from './moveBlocks';

/** Applies a change, and puts the cursor at the nearest place to `pos`. */
export function safeFocusEditor({ view }: Editor, transaction: Transaction, pos: number): void {
  const { doc } = transaction;
  const $pos = doc.resolve(Math.min(pos, doc.content.size));
  const near = Selection.near($pos, $pos.pos >= doc.content.size - 2 ? -1 : 1);
  const isRule = near instanceof NodeSelection && near.node.type.name === 'horizontalRule';
  view.focus();
  view.dispatch(transaction.setSelection(isRule ? TextSelection.between($pos, $pos) : near).scrollIntoView());
}

async function writeClipboard(prefix: string, value: unknown): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(prefix + JSON.stringify(value));
    return true;
  } catch (failure) {
    toast.error('Nothing was copied', { description: (failure as Error).message });
    return false;
  }
}

/** Blocks of disabled plugins go to the clipboard whole. */
const toJson = (nodes: Node[]) =>
  restorePreservedNodes({ type: 'doc', content: nodes.map((node) => node.toJSON()) }).content;

/** Links read the file, where plain prose has no ids until it is saved with them. What was typed isn't saved unasked. */
async function bringIdsIntoFile({ storage: { tabId = '', saveIds } }: Editor, uids: string[]): Promise<void> {
  if (uids.every((uid) => loadedText(tabId)?.includes(uid))) return;
  const hasDraft = draftOf(tabId) !== undefined;
  saveIds?.();
  if (hasDraft || (await saveTabById(tabId)) !== 'saved')
    toast.info('The link works once this document is saved.');
}

/** What the menu does with the top-level block at `pos`. A separator stands for its whole section. */
export function blockActions(editor: Editor, pos: number, node: Node) {
  const section = isSeparator(node) ? sectionAt(editor.state.doc, pos) : null;
  const blocks = section ? section.blocks.map((block) => block.node) : [node];
  const after = pos + node.nodeSize;
  /** A block without text is selected as a whole. */
  const focusBlock = () => safeFocusEditor(editor, editor.state.tr, node.isAtom ? pos : pos + 1);

  const typeSlash = (place: number, isInside: boolean) => {
    const { tr, schema } = editor.state;
    if (!isInside) tr.insert(place, placeToType(schema));
    tr.insertText('/', place + 1);
    safeFocusEditor(editor, tr, place + 2);
  };
  const write = async (copied = blocks) =>
    copied.length > 0 &&
    (section
      ? writeClipboard('sectionblock://', toJson(copied))
      : writeClipboard('block://', toJson(copied)[0]));

  /** By identity, since the document may change while the clipboard is written: only what was copied goes. */
  const deleteNode = () => {
    const { tr, doc } = editor.state;
    const run = section ? [node, ...blocks] : blocks;
    const found = topLevelBlocks(doc).filter((block) => block.pos >= pos && block.node === run[0]);
    const start = found[0]?.pos;
    if (start === undefined) return;
    const gone = topLevelBlocks(doc)
      .filter((block) => block.pos >= start)
      .slice(0, run.length);
    const last = gone.at(-1);
    if (!last || !gone.every((block, index) => block.node === run[index])) return;
    tr.delete(start, endOf(last));
    editor.view.focus();
    editor.view.dispatch(selectPlaceOfDeleted(tr, start).scrollIntoView());
  };

  return {
    handleAddBlockAbove: () => typeSlash(pos, false),
    handleAddBlockBelow: () => (isEmptyParagraph(node) ? typeSlash(pos, true) : typeSlash(after, false)),
    duplicateNode: () => safeFocusEditor(editor, editor.state.tr.insert(after, node), after + 1),
    deleteNode,
    async copyNode() {
      focusBlock();
      await write();
    },
    async cutNode() {
      focusBlock();
      if ((await write(section ? [node, ...blocks] : blocks)) && !editor.isDestroyed) deleteNode();
    },
    async linkNode() {
      const { source } = editor.storage;
      const originalFile = source ? relativePath(cachedProject(), source) : undefined;
      if (!originalFile) {
        toast.warning('Cannot create link', { description: 'Save this document in the project first.' });
        return;
      }
      const links = blocks
        .filter(({ attrs }) => attrs.uid)
        .map(({ attrs, type }) => ({
          type: 'linkedBlock',
          // A link to a link would find no block.
          attrs:
            type.name === 'linkedBlock'
              ? { blockUid: attrs.blockUid, originalFile: attrs.originalFile, type: '' }
              : { blockUid: attrs.uid, originalFile, type: type.name },
        }));
      if (links.length === 0 || !(await writeClipboard('linkblock://', section ? links : links[0]))) return;
      await bringIdsIntoFile(
        editor,
        blocks.flatMap(({ attrs }) => attrs.uid ?? []),
      );
    },
  };
}

export type BlockActions = ReturnType<typeof blockActions>;
