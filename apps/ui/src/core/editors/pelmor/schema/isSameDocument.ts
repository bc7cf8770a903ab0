import { Mark, type Node } from '@tiptap/pm/model';
import { isUnusedPlace } from './placeToType';

function sortKeys(_key: string, value: unknown): unknown {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return value;
  return Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)));
}

function comparable(node: Node, name: string): string | undefined {
  const value = node.attrs[name];
  if (node.type.name !== 'gqlvariables' || name !== 'body') return JSON.stringify(value);
  try {
    return JSON.stringify(JSON.parse(value), sortKeys);
  } catch {
    return JSON.stringify(value);
  }
}

/** Whether two nodes are the same but for their ids. */
export function isSameNode(one: Node, other: Node): boolean {
  if (one === other) return true;
  if (one.type !== other.type || one.nodeSize !== other.nodeSize || one.text !== other.text) return false;
  if (one.childCount !== other.childCount || !Mark.sameSet(one.marks, other.marks)) return false;
  const isSameAttribute = (name: string) =>
    name === 'uid' ||
    one.attrs[name] === other.attrs[name] ||
    comparable(one, name) === comparable(other, name);
  return (
    Object.keys(one.attrs).every(isSameAttribute) &&
    one.children.every((child, index) => isSameNode(child, other.child(index)))
  );
}

function blocksOf(doc: Node): readonly Node[] {
  const blocks = doc.children.filter((block) => !isUnusedPlace(block));
  return blocks.slice(
    0,
    blocks.findLastIndex(({ type, childCount }) => type.name !== 'paragraph' || childCount) + 1,
  );
}

/** Whether two documents differ in nothing that is worth a save: ids and empty paragraphs at the end aren't. */
export function isSameDocument(one: Node, other: Node): boolean {
  const [ones, others] = [blocksOf(one), blocksOf(other)];
  return (
    ones.length === others.length && ones.every((block, index) => isSameNode(block, others[index] as Node))
  );
}
