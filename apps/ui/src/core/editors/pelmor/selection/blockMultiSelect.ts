import { Extension } from '@tiptap/core';
import { Fragment, type Node, Slice } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';
import { blockAtHeight, rectangleOf } from '../handle/blockPlaces';
import { endOf } from '../handle/moveBlocks';
import { BlockGap, selectPlaceOfDeleted } from './BlockGap';

interface Marks {
  selected: ReadonlySet<string>;
  /** Where a range starts. */
  anchor: string | null;
}

const NONE: Marks = { selected: new Set(), anchor: null };
const PARTS_OF_A_REQUEST = new Set(['title', 'method', 'url']);
const key = new PluginKey<Marks>('blockMultiSelect');

export function listSelectableBlocks(doc: Node): { uid: string; pos: number; size: number }[] {
  const blocks: { uid: string; pos: number; size: number }[] = [];
  doc.forEach(({ attrs: { uid }, type, nodeSize }, pos) => {
    if (uid && !PARTS_OF_A_REQUEST.has(type.name)) blocks.push({ uid, pos, size: nodeSize });
  });
  return blocks;
}

export const getSelectedBlockUids = (state: EditorState): ReadonlySet<string> =>
  (key.getState(state) ?? NONE).selected;

function markedBlocks(state: EditorState) {
  const selected = getSelectedBlockUids(state);
  return selected.size > 0 ? listSelectableBlocks(state.doc).filter(({ uid }) => selected.has(uid)) : [];
}

function clearBlockSelection({ state, dispatch }: EditorView): boolean {
  const hasMarks = getSelectedBlockUids(state).size > 0;
  if (hasMarks) dispatch(state.tr.setMeta(key, NONE));
  return hasMarks;
}

function press(view: EditorView, event: MouseEvent): boolean {
  if (event.button !== 0 || !view.editable || event.defaultPrevented) return false;
  if (!event.shiftKey && !event.ctrlKey && !event.metaKey) {
    clearBlockSelection(view);
    return false;
  }
  // Mod-click opens a variable's environment.
  if (!event.shiftKey && (event.target as Element).closest('[data-variable-type="env"]')) return false;
  const blocks = listSelectableBlocks(view.state.doc);
  const clicked = blockAtHeight(view, event.clientY);
  // Between two blocks, it is the lower one. A click that misses keeps the marks.
  if (clicked === undefined || event.clientY < (rectangleOf(view, clicked)?.top ?? 0)) {
    const hasMarks = getSelectedBlockUids(view.state).size > 0;
    if (hasMarks) event.preventDefault();
    return hasMarks;
  }
  const index = blocks.findIndex(({ pos }) => pos === clicked);
  const uid = blocks[index]?.uid;
  if (!uid) return false;
  const before = key.getState(view.state) ?? NONE;
  const selected = new Set(before.selected);
  if (event.shiftKey) {
    const anchor = blocks.findIndex((block) => block.uid === before.anchor);
    const ends = [index, anchor < 0 ? index : anchor];
    for (const block of blocks.slice(Math.min(...ends), Math.max(...ends) + 1)) selected.add(block.uid);
  } else if (!selected.delete(uid)) selected.add(uid);
  event.preventDefault();
  view.focus();
  const { tr } = view.state;
  const last = blocks.findLast((block) => selected.has(block.uid));
  if (last) tr.setSelection(BlockGap.at(tr.doc, endOf(last)));
  view.dispatch(tr.setMeta(key, { selected, anchor: uid }));
  return true;
}

function deleteMarkedBlocks({ state, dispatch }: EditorView): boolean {
  const { tr } = state;
  const blocks = markedBlocks(state);
  for (const { pos, size } of blocks.toReversed()) tr.delete(pos, pos + size);
  if (blocks[0]) dispatch(selectPlaceOfDeleted(tr, blocks[0].pos).scrollIntoView());
  return tr.docChanged;
}

/** The framework copies only what is selected: a cursor, for marked blocks. */
function copyMarkedBlocks(view: EditorView, event: ClipboardEvent): boolean {
  const { doc } = view.state;
  const blocks = markedBlocks(view.state).flatMap(({ pos }) => doc.nodeAt(pos) ?? []);
  if (blocks.length === 0) return false;
  const { dom, text } = view.serializeForClipboard(new Slice(Fragment.from(blocks), 0, 0));
  event.preventDefault();
  event.clipboardData?.setData('text/html', dom.innerHTML);
  event.clipboardData?.setData('text/plain', text);
  return true;
}

/** Mod-click and Shift-click mark top-level blocks, to copy, delete or drag them together. */
export const blockMultiSelect = Extension.create({
  name: 'blockMultiSelect',
  // These keys mean the marked blocks wherever the cursor stands.
  priority: 10002,
  addKeyboardShortcuts: () => ({
    Escape: ({ editor }) => clearBlockSelection(editor.view),
    Backspace: ({ editor }) => deleteMarkedBlocks(editor.view),
    Delete: ({ editor }) => deleteMarkedBlocks(editor.view),
  }),
  addProseMirrorPlugins: () => [
    new Plugin({
      key,
      state: {
        init: () => NONE,
        // Marks that outlived typing elsewhere would let Backspace delete blocks out of sight.
        apply: (tr, marks) => tr.getMeta(key) ?? (tr.docChanged || tr.selectionSet ? NONE : marks),
      },
      props: {
        handleDOMEvents: {
          mousedown: press,
          copy: copyMarkedBlocks,
          cut: (view, event) => copyMarkedBlocks(view, event) && deleteMarkedBlocks(view),
        },
        decorations: (state) =>
          DecorationSet.create(
            state.doc,
            markedBlocks(state).map(({ pos, size }) =>
              Decoration.node(pos, pos + size, { class: 'is-marked' }),
            ),
          ),
      },
    }),
  ],
});
