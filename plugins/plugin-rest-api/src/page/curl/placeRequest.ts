import type { BlockKit } from '@pelmor/sdk/ui';
import type { Node } from '@tiptap/pm/model';
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state';
import { requestContainers } from '../../shared/readRestRequest';

const proseTypes = /^(paragraph|heading|\w+List|blockquote|codeBlock|table|horizontalRule|image)$/;

/** A section takes one block of each kind. A link may bring a request. */
const kindOf = ({ type: { name, spec } }: Node): string =>
  name === 'linkedBlock' || name === 'linkedFile' ? 'request' : spec.singleton || name;

const isEmptyRequest = (node: Node) =>
  requestContainers.includes(node.type.name) && node.lastChild?.textContent.trim() === '';

const isEmptyParagraph = (node: Node | null) => node?.type.name === 'paragraph' && node.childCount === 0;

/** Puts a request's blocks into the cursor's section where they displace nothing, else into a new one below it. */
export function placeRequest(kit: BlockKit, tr: Transaction, blocks: Node[]): void {
  const { $from, from, to } = tr.selection;
  // Between two sections, the cursor belongs to the upper one.
  const section = kit.sectionAt(tr.doc, from === to ? from - 1 : from).blocks;
  const empty = section.find(({ node }) => isEmptyRequest(node));
  const kinds = blocks.map(kindOf).filter((kind) => !proseTypes.test(kind));
  const isTaken = section.some((block) => block !== empty && kinds.includes(kindOf(block.node)));
  const cursorEnd = $from.depth > 0 ? $from.after(1) : to;

  const isInEmptyLine = $from.depth === 1 && isEmptyParagraph($from.parent);
  let pos = isInEmptyLine ? $from.before(1) : cursorEnd;
  let replaced = 0;
  if (isTaken) {
    // Below all of the section's blocks: those behind the cursor would go to the new request.
    const last = section.findLast(({ node }) => !proseTypes.test(node.type.name));
    const end = Math.max(pos, last ? last.pos + last.node.nodeSize : 0);
    kit.startSection(tr.setSelection(Selection.near(tr.doc.resolve(end), -1)));
    pos = tr.selection.$from.before(1);
    // One line to go on typing is enough.
    if (isEmptyParagraph(tr.doc.nodeAt(pos + 2))) tr.delete(pos, pos + 2);
  } else if (empty) {
    const [request, ...others] = blocks;
    const { node } = empty;
    // Its id and its title stay.
    const title = node.children.slice(0, -2);
    blocks = [node.type.create(node.attrs, [...title, ...(request?.children ?? [])]), ...others];
    pos = empty.pos;
    replaced = node.nodeSize;
  } else if (isInEmptyLine) {
    blocks = [...blocks, kit.placeToType(tr.doc.type.schema)];
    replaced = $from.parent.nodeSize;
  }
  tr.replaceWith(pos, pos + replaced, blocks);
  tr.setSelection(TextSelection.create(tr.doc, pos + (blocks[0]?.nodeSize ?? 0) - 2));
}
