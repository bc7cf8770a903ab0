import type { BlockSection, PelmBlock } from '@pelmor/contract';

/** Splits a block list at its `request-separator` blocks; sections without blocks are left out. */
export function splitSections(blocks: readonly PelmBlock[]): BlockSection[] {
  const sections: BlockSection[] = [{ blocks: [] }];
  for (const block of blocks) {
    if (block.type === 'request-separator') {
      const label = block.attrs?.label;
      sections.push({ ...(typeof label === 'string' ? { label } : {}), blocks: [] });
    } else sections.at(-1)?.blocks.push(block);
  }
  return sections.filter((section) => section.blocks.length > 0);
}
