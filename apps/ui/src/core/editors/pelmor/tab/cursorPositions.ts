import type { Node } from '@tiptap/pm/model';
import { NodeSelection, Selection, TextSelection } from '@tiptap/pm/state';
import { readStoredJson, writeStored } from '../../../storage';
import { isCodeEditorBlock } from '../code/codeEditors';
import { BlockGap, cursorBetween } from '../selection/BlockGap';

const STORAGE_KEY = 'pelmor:cursorPositions';
const MAX_CURSOR_POSITIONS = 300;

export interface CursorPosition {
  from: number;
  to: number;
}

const readAll = (): Map<string, Partial<CursorPosition> | null> =>
  new Map(Object.entries(readStoredJson(STORAGE_KEY) ?? {}));

/** `key` is a document's path, or its tab's id while it has no file. */
export function getCursorPosition(key: string): CursorPosition | null {
  const { from, to } = readAll().get(key) ?? {};
  return Number.isInteger(from) && Number.isInteger(to) ? ({ from, to } as CursorPosition) : null;
}

export function saveCursorPosition(key: string, { from, to }: CursorPosition): void {
  const all = readAll();
  all.delete(key);
  all.set(key, { from, to });
  writeStored(STORAGE_KEY, JSON.stringify(Object.fromEntries([...all].slice(-MAX_CURSOR_POSITIONS))));
}

/** The selection for a document that opens: the saved one as far as it fits, or else the end of the last text. */
export function restoreSelection(doc: Node, saved: CursorPosition | null): Selection {
  const clamp = (pos: number) => doc.resolve(Math.max(0, Math.min(pos, doc.content.size)));
  if (saved) {
    const [from, to] = [clamp(saved.from), clamp(saved.to)];
    const block = from.nodeAfter;
    // The cursor was in its code. The nearest text may be an address, where what is typed next would go.
    if (block && isCodeEditorBlock(block) && from.pos + block.nodeSize === to.pos)
      return NodeSelection.create(doc, from.pos);
    // An empty line that wasn't saved stood there.
    if (from.depth === 0 && from.pos === to.pos)
      return block ? BlockGap.at(doc, from.pos) : cursorBetween(doc, from.pos);
    return TextSelection.between(from, to);
  }
  const last = doc.children.findLastIndex(({ isTextblock }) => isTextblock);
  return last < 0 ? Selection.atEnd(doc) : TextSelection.create(doc, doc.resolve(0).posAtIndex(last + 1) - 1);
}
