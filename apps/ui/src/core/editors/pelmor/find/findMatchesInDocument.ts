import type { Node } from '@tiptap/pm/model';
import { type FindQuery, findInText } from './findInText';

/** `from` and `to` count from `pos`: the start of a text, or of the `body` of the block that stands there. */
export interface FindMatch {
  kind: 'text' | 'code' | 'linked';
  pos: number;
  from: number;
  to: number;
}

/** What the preview of a linked block or file shows, as far as it has been read. */
export type LinkedContent = (link: Node) => readonly Node[];

const isLink = ({ type }: Node) => type.name === 'linkedBlock' || type.name === 'linkedFile';

/** A linked file shows its linked blocks; documents that import each other would never end. */
const DEEPEST_LINK = 2;

/** An edit keeps all blocks but one, so a search after each key looks at that one only. */
const known = new WeakMap<Node, { query: FindQuery; matches: FindMatch[] }>();

function findInBlock(
  block: Node,
  query: FindQuery,
  linkedContent: LinkedContent,
  depth: number,
): FindMatch[] {
  const earlier = known.get(block);
  if (earlier?.query === query) return earlier.matches;
  const matches: FindMatch[] = [];
  let holdsLink = false;
  const visit = (node: Node, pos: number, parent: Node | null, index: number) => {
    if (node.text) {
      const before = parent?.maybeChild(index - 1)?.text?.at(-1);
      const after = parent?.maybeChild(index + 1)?.text?.[0];
      for (const range of findInText(node.text, query, before, after))
        matches.push({ kind: 'text', pos, ...range });
    } else if (isLink(node)) {
      holdsLink = true;
      const shown = depth < DEEPEST_LINK ? linkedContent(node) : [];
      for (const _ of shown.flatMap((inner) => findInBlock(inner, query, linkedContent, depth + 1))) {
        matches.push({ kind: 'linked', pos, from: 0, to: 0 });
      }
    } else if (node.content.size === 0 && typeof node.attrs.body === 'string') {
      for (const range of findInText(node.attrs.body, query)) matches.push({ kind: 'code', pos, ...range });
    }
  };
  visit(block, 0, null, 0);
  block.nodesBetween(0, block.content.size, visit, 1);
  // A link's source may change while the link stays the same.
  if (!holdsLink) known.set(block, { query, matches });
  return matches;
}

/** The matches in a document's text, in the code of its blocks and in its previews, in their order. */
export function findMatchesInDocument(
  doc: Node,
  query: FindQuery,
  linkedContent: LinkedContent,
): FindMatch[] {
  const matches: FindMatch[] = [];
  doc.forEach((block, pos) => {
    for (const match of findInBlock(block, query, linkedContent, 0))
      matches.push({ ...match, pos: pos + match.pos });
  });
  return matches;
}

/** Where a match stands in the document; those in code and previews stand at their block. */
export const positionOf = ({ kind, pos, from }: FindMatch): number => (kind === 'text' ? pos + from : pos);
