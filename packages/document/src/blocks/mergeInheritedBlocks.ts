import type { PelmBlock } from '@pelmor/contract';

/** The blocks of one folder's `.pelmor-inherited.pelm`. */
export interface InheritedDocument<Block extends PelmBlock = PelmBlock> {
  path: string;
  blocks: readonly Block[];
}

/** Text is for those who read the document. */
const neverInherited = new Set(['request-separator', 'linkedBlock', 'linkedFile', 'paragraph', 'heading']);

/**
 * Adds what a section takes from the folders above it; `inherited` lists them from the nearest on. A section's own
 * block of a type holds over inherited ones, and a nearer folder's over a farther one's.
 */
export function mergeInheritedBlocks<Block extends PelmBlock>(
  blocks: readonly Block[],
  inherited: readonly InheritedDocument<Block>[],
): Block[] {
  if (inherited.length === 0) return [...blocks];
  const present = new Set(typesOf(blocks));
  const merged = [...blocks];
  for (const { path, blocks: offered } of inherited) {
    const taken = offered.filter(({ type }) => type && !neverInherited.has(type) && !present.has(type));
    merged.push(...taken.map((block) => markImported(block, path)));
    for (const type of typesOf(taken)) present.add(type);
  }
  return merged;
}

/** An `auth` block without a kind of its own leaves the place to a farther folder's. */
function typesOf(blocks: readonly PelmBlock[]): string[] {
  const open: unknown[] = [undefined, null, '', 'inherit', 'none'];
  return blocks
    .filter(({ type, attrs }) => type !== 'auth' || !open.includes(attrs?.authType))
    .map(({ type }) => type);
}

function markImported<Block extends PelmBlock>(block: Block, path: string): Block {
  const marked = { ...block, attrs: { ...block.attrs, importedFrom: path } };
  if (Array.isArray(block.content)) marked.content = block.content.map((child) => markImported(child, path));
  return marked;
}
