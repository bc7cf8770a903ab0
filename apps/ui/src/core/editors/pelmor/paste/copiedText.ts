import type { Node, Slice } from '@tiptap/pm/model';

/** A list's items with their marks, which further lines of an item stand below. */
function listText(list: Node): string {
  const items = list.children.map((item, index) => {
    const mark = list.type.name === 'orderedList' ? `${Number(list.attrs.start) + index}. ` : '- ';
    return mark + textOf(item).replaceAll('\n', `\n${' '.repeat(mark.length)}`);
  });
  return items.join('\n');
}

function textOf(node: Node): string {
  const { name, spec } = node.type;
  if (node.text !== undefined) return node.text;
  if (spec.toText) return spec.toText({ node });
  if (node.isAtom && typeof node.attrs.body === 'string') return node.attrs.body;
  // A request's method and address.
  if (node.firstChild?.type.spec.field) return node.children.map(textOf).join(' ');
  if (name === 'bulletList' || name === 'orderedList') return listText(node);
  if (name === 'listItem') return node.children.map(textOf).join('\n');
  // A spreadsheet takes each line as a row.
  if (name === 'tableRow')
    return node.children.map((cell) => textOf(cell).replace(/\s*\n\s*/g, ' ')).join('\t');
  return node.inlineContent ? node.children.map(textOf).join('') : blocksText(node.children);
}

const blocksText = (blocks: readonly Node[]): string =>
  blocks.map(textOf).join(blocks[0]?.type.name === 'tableRow' ? '\n' : '\n\n');

/** What a copy gives to programs that take only text. */
export function copiedText({ content, openStart, openEnd }: Slice): string {
  // A word out of a list item or a cell is only that word.
  let inner: Node | undefined;
  let nodes = content;
  for (let open = Math.min(openStart, openEnd); open > 0 && nodes.childCount === 1; open--) {
    inner = nodes.child(0);
    nodes = inner.content;
  }
  return inner ? textOf(inner) : blocksText(content.content);
}
