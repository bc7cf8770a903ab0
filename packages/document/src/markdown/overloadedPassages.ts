import type { Nodes, Root } from 'mdast';

// The markdown parser's time grows with the square of a paragraph's delimiters and of a line's nesting: 20 KB of
// asterisks would freeze the window for many seconds. The bounds are far above what people write.
const mostDelimiters = 1000;
const longestRun = 100;
const deepestNesting = 32;

const delimiters = /[*_~`]+|[[\]<]/g;
const containerMark = String.raw`(?:>|[-*+][ \t]|\d{1,9}[.)][ \t]|\[\^[^\]\s]+\]:)[ \t]*`;
/** An item that only a list of so many levels, or code, indents as far; a level takes two columns, and a tab is four. */
const deepItem = new RegExp(
  String.raw`^((?:\t| {4}){${deepestNesting / 2}})[ \t]*(?:[-*+]|\d{1,9}[.)])(?=[ \t]|$)`,
  'm',
);
const deepItems = new RegExp(deepItem, 'gm');
const deepLine = new RegExp(String.raw`^([ \t]*(?:${containerMark}){${deepestNesting}})(\S.*)`, 'gm');

/** Whether the inline markdown of one paragraph would take too long to read or to write. */
export function hasTooManyDelimiters(text: string): boolean {
  if (text.length <= deepestNesting) return false;
  let count = 0;
  let depth = 0;
  for (const [found] of text.matchAll(delimiters)) {
    count += found.length;
    if (found === '[') depth += 1;
    else if (found === ']' && depth > 0) depth -= 1;
    if (count > mostDelimiters || depth > deepestNesting || found.length > longestRun) return true;
  }
  return false;
}

function isOverloaded(node: Nodes, text: string, depth: number): boolean {
  if (depth >= deepestNesting) return true;
  if (node.type === 'paragraph' || node.type === 'heading' || node.type === 'tableCell') {
    const source = text.slice(node.position?.start.offset, node.position?.end.offset);
    return hasTooManyDelimiters(source) || deepItem.test(source);
  }
  const inner = ['listItem', 'blockquote', 'footnoteDefinition'].includes(node.type) ? depth + 1 : depth;
  return 'children' in node && node.children.some((child) => isOverloaded(child, text, inner));
}

/**
 * Where the top-level nodes stand that the parser must not see. `readBlocks` reads without inline markdown; it tells
 * paragraphs from code, lists and tables, where many delimiters cost nothing.
 */
export function findOverloadedPassages(
  text: string,
  readBlocks: (text: string) => Root,
): { from: number; to: number }[] {
  const shallow = text
    .replace(deepLine, (_, marks: string, rest: string) => marks + 'x'.repeat(rest.length))
    .replace(deepItems, (found, indentation: string) => indentation.padEnd(found.length, 'x'));
  if (shallow === text && !text.split(/\n[ \t]*\n/).some(hasTooManyDelimiters)) return [];
  return readBlocks(shallow)
    .children.filter((node) => isOverloaded(node, text, 0))
    .map(({ position }) => ({ from: position?.start.offset ?? 0, to: position?.end.offset ?? 0 }));
}
