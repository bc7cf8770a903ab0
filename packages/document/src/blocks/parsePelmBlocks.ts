import type { PelmBlock } from '@pelmor/contract';
import { CORE_SCHEMA, load } from 'js-yaml';
import { rowsToTableNode, type TableRowsForm } from './tableRows';

const emptyLine = '%%EMPTY_LINE%%';
const opening = /^```pelm[ \t]*\r?$/;

function clean(value: unknown): unknown {
  if (typeof value === 'string') return value.replaceAll(emptyLine, '');
  if (Array.isArray(value)) return value.map(clean);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, clean(item)]));
}

function expandTables(node: PelmBlock): PelmBlock {
  const table = node as PelmBlock & TableRowsForm;
  const expanded = node.type === 'table' && table.rows ? (rowsToTableNode(table) as PelmBlock) : node;
  if (!Array.isArray(expanded.content)) return expanded;
  return { ...expanded, content: expanded.content.map(expandTables) };
}

/** Reads the text between a block's fences; null when it holds no readable block. */
export function parsePelmBlockYaml(body: string): PelmBlock | null {
  const lines = body.trim().split(/\r?\n/);
  const end = lines.indexOf('---', 1);
  if (lines[0]?.trim() !== '---' || end < 0) return null;
  try {
    // A project holds thousands of blocks, and this parser takes a tenth of the time of the one that writes them.
    const read = load(lines.slice(1, end).join('\n'), { schema: CORE_SCHEMA });
    const value = body.includes(emptyLine) ? clean(read) : read;
    return typeof value === 'object' && value !== null ? expandTables(value as PelmBlock) : null;
  } catch {
    return null;
  }
}

/** Lists the `pelm` blocks of a document in their order, without an editor schema; unreadable ones are skipped. */
export function parsePelmBlocks(text: string): PelmBlock[] {
  const blocks: PelmBlock[] = [];
  const lines = text.split('\n');
  for (let start = 0; start < lines.length; start += 1) {
    if (!opening.test(lines[start] ?? '')) continue;
    let end = start + 1;
    while (end < lines.length && !lines[end]?.startsWith('```')) end += 1;
    const block = parsePelmBlockYaml(lines.slice(start + 1, end).join('\n'));
    if (block) blocks.push(block);
    start = end;
  }
  return blocks;
}
