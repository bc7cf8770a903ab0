import { findPelmFences, readBlock } from '@pelmor/document';
import type { PelmBlock } from '@pelmor/sdk';

const unreadable = 'unreadable-block';

/**
 * The blocks of a document, each read when it is asked for. One that can't be read keeps its place: without it, its
 * request would go out without what the block says, or not at all, and nobody would know.
 */
export function* readBlocks(text: string): Generator<PelmBlock> {
  for (const { start, body } of findPelmFences(text)) {
    try {
      yield readBlock(body, true);
    } catch (error) {
      const line = text.slice(0, start).split('\n').length;
      const [reason] = (error instanceof Error ? error.message : String(error)).split('\n');
      yield { type: unreadable, attrs: { line, reason } };
    }
  }
}

export function assertReadable(blocks: PelmBlock[]): void {
  const attrs = blocks.find(({ type }) => type === unreadable)?.attrs;
  if (!attrs) return;
  const place = attrs.importedFrom ? `line ${attrs.line} of ${attrs.importedFrom}` : `line ${attrs.line}`;
  throw new Error(`The block in ${place} can't be read: ${attrs.reason}`);
}
