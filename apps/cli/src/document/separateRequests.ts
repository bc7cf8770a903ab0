import type { PelmBlock } from '@pelmor/sdk';
import { isRequestBlock } from '../plugins/blockSchemas';
import { getRequestPreview } from './getRequestPreview';
import type { RunResult } from './RunResult';

/**
 * A section sends its first request. Whoever writes by hand may forget the separator before the next, so each further
 * one fails; only a linked one gives way to the document's own, as its other blocks do. Their blocks are taken out, or a
 * builder of another protocol would send one of them.
 */
export function separateRequests(blocks: PelmBlock[]): { blocks: PelmBlock[]; unsent: RunResult[] } {
  const [first, ...further] = blocks.filter(isRequestBlock);
  if (further.length === 0) return { blocks, unsent: [] };
  const linked = first?.attrs?.importedFrom;
  const error = `Not sent: a section sends only its first request${linked ? `, here that of ${linked}` : ''}. Add a request-separator before this one.`;
  return {
    blocks: blocks.filter((block) => !further.includes(block)),
    unsent: further
      .filter(({ attrs }) => linked || !attrs?.importedFrom)
      .map((block) => {
        const { method, url } = getRequestPreview([block]);
        return { protocol: 'rest', method, url, success: false, durationMs: 0, error };
      }),
  };
}
