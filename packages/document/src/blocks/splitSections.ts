import type { BlockSection, PelmBlock } from '@pelmor/contract';

/** Splits a block list at its `request-separator` blocks; sections without blocks are left out. */
export function splitSections(blocks: Iterable<PelmBlock>): BlockSection[] {
  return [...eachSection(blocks)];
}

/** The same, reading no more of the blocks than the sections that are asked for. */
export function* eachSection(blocks: Iterable<PelmBlock>): Generator<BlockSection> {
  let section: BlockSection = { blocks: [] };
  for (const block of blocks) {
    if (block.type !== 'request-separator') {
      section.blocks.push(block);
      continue;
    }
    if (section.blocks.length > 0) yield section;
    const label = block.attrs?.label;
    section = typeof label === 'string' ? { label, blocks: [] } : { blocks: [] };
  }
  if (section.blocks.length > 0) yield section;
}
