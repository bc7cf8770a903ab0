import { parseMarkdown } from '@pelmor/document';
import type { Schema } from '@tiptap/pm/model';
import { buildNode } from '../schema/buildDocument';
import type { FindMatch } from './findMatchesInDocument';

const MARK = '\uE0F1';

/**
 * Which match stands at a place of the file, both counted from 1. Counting the file's matches wouldn't tell: names of
 * attributes and ids match too. -1 for what the document doesn't show.
 */
export function findTarget(
  matches: readonly FindMatch[],
  text: string,
  { line, col }: { line: number; col: number },
  schema: Schema,
): number {
  const lines = text.split('\n');
  const target = lines[line - 1] ?? '';
  lines[line - 1] = target.slice(0, col - 1) + MARK + target.slice(col - 1);
  let index = -1;
  try {
    buildNode(parseMarkdown(lines.join('\n'), schema), schema).descendants((node, pos) => {
      const from = (node.text ?? String(node.attrs.body ?? '')).indexOf(MARK);
      if (from >= 0) index = matches.findIndex((match) => match.pos === pos && match.from === from);
    });
  } catch {
    // The mark stands where a block has its type.
  }
  return index;
}
