import type { PelmBlock } from '@pelmor/contract';
import { parsePelmBlocks } from '../blocks/parsePelmBlocks';
import { LinkExpander, type LinkOptions, type ProjectFileReader } from './LinkExpander';

function expander(reader: ProjectFileReader, options: LinkOptions): LinkExpander<PelmBlock> {
  return new LinkExpander<PelmBlock>(reader, parsePelmBlocks, options);
}

/** Replaces each top-level linked file of a block list by the blocks it brings. Comes before linked blocks. */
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
