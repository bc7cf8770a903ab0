import type { BlockNode } from '@pelmor/contract';
import { Fragment, type Node, type Schema, Slice } from '@tiptap/pm/model';
import { type EditorState, NodeSelection, Selection, type Transaction } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { create } from 'zustand';
import { pasteLogger } from '../../../log/Logger';
import { buildNode } from '../schema/buildDocument';
import { selectPlaceToType } from '../schema/placeToType';
import { pickSectionColorIndex } from '../sections/sectionColors';
import { generateSectionName } from '../sections/sectionNames';
import { cursorPos, isSeparator, sectionAt, sectionsOf } from '../sections/sections';
import { BlockGap } from '../selection/BlockGap';
import { findAncestor, isCell, isOwned } from '../selection/findAncestor';
import { leaveSelectedBlock } from '../typing/typeBelowSelectedBlock';

/** Asked while a pasted block would be the second of its kind in a section. */
export const useReplaceQuestion = create<{ question: { words: string; replace(): void } | null }>()(() => ({
  question: null,
}));

/** Leaves out what can't be built. */
export function buildEach(
  blocks: BlockNode[],
  schema: Schema,
  process = (block: BlockNode) => block,
): Node[] {
  return blocks.flatMap((block) => {
    try {
      return buildNode(process(block), schema);
    } catch (failure) {
      pasteLogger.error('Error creating node from block:', failure);
      return [];
    }
  });
}

export function replaceSelection(view: EditorView, slice: Slice): true {
  leaveSelectedBlock(view);
  const { state } = view;
  view.dispatch(leaveRoomToType(state.tr.replaceSelection(slice), state).scrollIntoView());
  return true;
}

const blockAt = ({ $from }: Selection): Node | null => $from.doc.maybeChild($from.index(0));

/** The cursor stays with what was pasted: a last block without text gets a paragraph below it. */
export function leaveRoomToType(tr: Transaction, before: EditorState): Transaction {
  const { selection, doc } = tr;
  const { $from } = selection;
  const block = blockAt(selection);
  if (!block || block === blockAt(before.selection)) return tr;
  // The framework goes on to the block that follows. In a request, the next letters would change its method.
  if (before.doc.children.includes(block))
    return tr.setSelection(Selection.near(doc.resolve($from.posAtIndex($from.index(0), 0)), -1));
  if (!(selection instanceof NodeSelection && selection.node.isBlock)) return tr;
  return selectPlaceToType(tr, selection.to);
}

export function replaceWithBlocks(view: EditorView, blocks: readonly Node[]): boolean {
  if (blocks.length === 0) return false;
  const { tr, doc, selection } = view.state;
  const { $from, to, empty } = selection;
  const end = $from.depth > 0 ? $from.after(1) : to;
  const isBlock = selection instanceof NodeSelection;
  const isInField = Boolean(findAncestor($from, isOwned) ?? findAncestor($from, isCell));
  const isAmongBlocks = (empty || isBlock || isInField) && end < sectionAt(doc, cursorPos(selection)).to;
  // The last of several sections would take what follows the cursor from its request.
  if (isAmongBlocks && blocks.length > 1 && blocks.some(isSeparator)) return insertSection(view, blocks);
  // Inside a field or a cell, blocks would tear the request or the table in two.
  const isBelow = isInField || selection instanceof BlockGap;
  // A heading would be split at its start, and leave an empty one.
  const isAbove = empty && $from.depth === 1 && $from.parentOffset === 0 && $from.parent.childCount > 0;
  const place = isBelow ? end : isAbove ? $from.before() : undefined;
  if (place === undefined) return replaceSelection(view, new Slice(Fragment.from(blocks), 0, 0));
  tr.insert(place, blocks);
  const below = tr.mapping.map(place);
  const last = Selection.near(tr.doc.resolve(below), -1);
  // The next letters, or the next paste, would go into the code of a selected block.
  const cursor = last instanceof NodeSelection ? BlockGap.at(tr.doc, below) : last;
  view.dispatch(tr.setSelection(cursor).scrollIntoView());
  return true;
}

/** Inserts blocks where the selection starts; what is selected stays. */
export function insertAtSelection(view: EditorView, blocks: Node[]): boolean {
  const { tr, selection } = view.state;
  if (blocks.length > 0) view.dispatch(tr.insert(selection.from, blocks).scrollIntoView());
  return blocks.length > 0;
}

/** Adds a section with these blocks behind the cursor's, whose request would lose its body to one inside it. */
export function insertSection(view: EditorView, blocks: readonly Node[]): boolean {
  if (blocks.length === 0) return false;
  const { tr, doc, selection, schema } = view.state;
  const { index, to, colorIndex: above } = sectionAt(doc, cursorPos(selection));
  const colorIndex = pickSectionColorIndex(above, sectionsOf(doc)[index + 1]?.colorIndex ?? -1);
  // A section that was cut comes with its separator, and so with its name.
  const section = isSeparator(blocks[0])
    ? blocks
    : [schema.node('request-separator', { label: generateSectionName(), colorIndex }), ...blocks];
  tr.insert(to, section);
  tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(to)), -1));
  view.dispatch(leaveRoomToType(tr, view.state).scrollIntoView());
  return true;
}

function findLast(doc: Node, from: number, to: number, matches: (node: Node) => boolean) {
  let found: { node: Node; pos: number } | undefined;
  doc.nodesBetween(from, to, (node, pos) => {
    if (matches(node)) found = { node, pos };
  });
  return found;
}

export function pasteBlock(view: EditorView, block: Node): boolean {
  const { doc, selection } = view.state;
  const { singleton } = block.type.spec;
  const { from, to } = sectionAt(doc, cursorPos(selection));
  const twin = singleton && findLast(doc, from, to, ({ type }) => type.spec.singleton === singleton);
  if (!twin) return replaceWithBlocks(view, [block]);
  // It keeps its id, so that links to it stay valid.
  const { uid } = twin.node.attrs;
  const replace = () => {
    if (view.isDestroyed) return;
    // The file may have been reloaded while the question stood.
    const { doc, tr } = view.state;
    const old = findLast(doc, 0, doc.content.size, ({ attrs }) => attrs.uid === uid);
    if (!old) return void replaceWithBlocks(view, [block]);
    const replacement = block.type.create({ ...block.attrs, uid }, block.content);
    view.dispatch(tr.replaceWith(old.pos, old.pos + old.node.nodeSize, replacement));
  };
  useReplaceQuestion.setState({ question: { words: twin.node.type.name.replace(/[-_]/g, ' '), replace } });
  return true;
}
