import type { PelmBlock } from '@pelmor/contract';
import { readBlocks } from '../blocks/readBlocks';
import { LinkExpander, type LinkOptions, type ProjectFileReader } from './LinkExpander';

function expander(reader: ProjectFileReader, options: LinkOptions): LinkExpander<PelmBlock> {
  return new LinkExpander<PelmBlock>(reader, (text) => [...readBlocks(text)], options);
}

/**
 * Replaces each top-level linked file of a block list by the blocks it brings, with a `brokenBlock` in the place of one
 * that can't be read. Comes before linked blocks.
 */
export async function expandLinkedFileNodes(
  blocks: PelmBlock[],
  reader: ProjectFileReader,
  options: LinkOptions = {},
): Promise<PelmBlock[]> {
  if (!blocks.some(({ type }) => type === 'linkedFile')) return blocks;
  return expander(reader, options).expandFiles(blocks);
}

/** Replaces each linked block of a block list, at any depth, by the block it points to. */
export async function expandLinkedBlockNodes(
  blocks: PelmBlock[],
  reader: ProjectFileReader,
  options: LinkOptions = {},
): Promise<PelmBlock[]> {
  return expander(reader, options).expandBlocks(blocks);
}
