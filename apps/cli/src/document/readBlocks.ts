import { findPelmFences, readBlock } from '@pelmor/document';
import type { PelmBlock } from '@pelmor/sdk';

const broken = 'broken-block';

/**
 * Keeps the place of a block that can't be had. Without it, its request would go out without what the block says, or
 * not at all, and nobody would know.
 */
export const brokenBlock = (problem: string): PelmBlock => ({ type: broken, attrs: { problem } });

export function assertWhole(blocks: PelmBlock[]): void {
  const attrs = blocks.find(({ type }) => type === broken)?.attrs;
  if (attrs)
    throw new Error(attrs.importedFrom ? `${attrs.importedFrom}: ${attrs.problem}` : String(attrs.problem));
}

/** The blocks of a document, each read when it is asked for. */
export function* readBlocks(text: string): Generator<PelmBlock> {
  for (const { start, body } of findPelmFences(text)) {
    try {
      yield readBlock(body, true);
    } catch (error) {
      const line = text.slice(0, start).split('\n').length;
      const [reason] = (error instanceof Error ? error.message : String(error)).split('\n');
      // The mistake that everybody makes once when writing by hand.
      const hint = /^[ \t-]*(\w+:[ \t]*)?(\[[^"'\n]*)?\{\{/m.test(body)
        ? '. Put texts that begin with {{ into quotes'
        : '';
      yield brokenBlock(`The block in line ${line} can't be read: ${reason}${hint}`);
    }
  }
}
