import type { Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import type { FindMatch } from './findMatchesInDocument';

/** Recorded responses, blocks that come from another document and those of disabled plugins can't be typed into either. */
function isReadOnly(doc: Node, pos: number): boolean {
  const $pos = doc.resolve(pos);
  for (let depth = $pos.depth; depth > 0; depth--) if ($pos.node(depth).attrs.importedFrom) return true;
  const { type, attrs } = $pos.nodeAfter ?? {};
  return Boolean(attrs?.importedFrom || attrs?.__preserved) || type?.name === 'response';
}

function replaceIn(text: string, matches: readonly FindMatch[], replacement: string): string {
  const pieces = matches.map(({ from }, index) => text.slice(matches[index - 1]?.to ?? 0, from));
  return [...pieces, text.slice(matches.at(-1)?.to)].join(replacement);
}

/** The matches by the text or block that they stand in. */
export function groupByNode(matches: readonly FindMatch[]): Map<number, FindMatch[]> {
  const groups = new Map<number, FindMatch[]>();
  for (const match of matches) {
    const group = groups.get(match.pos);
    if (group) group.push(match);
    else groups.set(match.pos, [match]);
  }
  return groups;
}

/** Replaces matches of the transaction's document, which keep their marks. Those in previews stay. */
export function replaceMatches(
  tr: Transaction,
  matches: readonly FindMatch[],
  replacement: string,
): Transaction {
  const { doc } = tr;
  // From the last to the first, so that no replacement moves another.
  for (const [pos, group] of [...groupByNode(matches)].reverse()) {
    const node = doc.nodeAt(pos);
    if (!node || isReadOnly(doc, pos)) continue;
    if (group[0]?.kind === 'code')
      tr.setNodeAttribute(pos, 'body', replaceIn(node.attrs.body, group, replacement));
    if (group[0]?.kind !== 'text') continue;
    const text = replacement ? doc.type.schema.text(replacement, node.marks) : [];
    for (const { from, to } of group.toReversed()) tr.replaceWith(pos + from, pos + to, text);
  }
  return tr;
}
