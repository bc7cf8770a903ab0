import { messageOf, type PelmBlock } from '@pelmor/contract';
import { findPelmFences } from '../text/findPelmFences';
import { readBlock } from './readBlock';

const broken = 'broken-block';

/**
 * Keeps the place of a block that can't be had. Without it, its request would go out without what the block says, or
 * not at all, and nobody would know.
 */
export const brokenBlock = (problem: string): PelmBlock => ({ type: broken, attrs: { problem } });

/** Why the first broken block of a list can't be had. */
export function describeBrokenBlock(
  blocks: readonly Pick<PelmBlock, 'type' | 'attrs'>[],
): string | undefined {
  const attrs = blocks.find(({ type }) => type === broken)?.attrs;
  return attrs && (attrs.importedFrom ? `${attrs.importedFrom}: ${attrs.problem}` : String(attrs.problem));
}

/** The blocks of a document, each read when it is asked for; a `brokenBlock` stands for one that can't be read. */
export function* readBlocks(text: string): Generator<PelmBlock> {
  let line = 1;
  let counted = 0;
  const lineOf = (start: number) => {
    for (; counted < start; counted++) if (text[counted] === '\n') line++;
    return line;
  };
  for (const { start, body } of findPelmFences(text)) {
    try {
      yield readBlock(body, true);
    } catch (error) {
      const [reason] = messageOf(error).split('\n');
      // The mistake that everybody makes once when writing by hand.
      const hint = /^[ \t-]*(\w+:[ \t]*)?(\[[^"'\n]*)?\{\{/m.test(body)
        ? '. Put texts that begin with {{ into quotes'
        : '';
      yield brokenBlock(`The block in line ${lineOf(start)} can't be read: ${reason}${hint}`);
    }
  }
}
