import type { PelmBlock } from '@pelmor/sdk';
import { isRequestBlock } from '../plugins/blockSchemas';
import { getRequestPreview } from './getRequestPreview';
import type { RunResult } from './RunResult';

/**
 * A section sends its first request. Whoever writes by hand may forget the separator before the next, or link a file
 * that holds one, so each further one fails; only an inherited one gives way, as other inherited blocks do. Those stand
 * behind the first `ownCount` blocks. The blocks of further requests are taken out, or a builder of another protocol
 * would send one of them.
 */
export function separateRequests(
  blocks: PelmBlock[],
  ownCount: number,
): { blocks: PelmBlock[]; unsent: RunResult[] } {
  const [first, ...further] = blocks.filter(isRequestBlock);
  if (further.length === 0) return { blocks, unsent: [] };
  const linked = first?.attrs?.importedFrom;
  return {
    blocks: blocks.filter((block) => !further.includes(block)),
    unsent: further
      .filter((block) => linked || blocks.indexOf(block) < ownCount)
      .map((block) => {
        const { method, url } = getRequestPreview([block]);
        const place = !linked && block.attrs?.importedFrom;
        const error = `Not sent: a section sends only its first request${linked ? `, here that of ${linked}` : ''}. Add a request-separator before ${place ? `the link to ${place}` : 'this one'}.`;
        return { protocol: 'rest', method, url, success: false, durationMs: 0, error };
      }),
  };
}
