import { findNodes, getTable, textAttribute } from '@pelmor/engine';
import type { PelmBlock } from '@pelmor/sdk';
import { isRequestBlock } from '../plugins/blockSchemas';
import { getRequestPreview } from './getRequestPreview';
import type { RunResult } from './RunResult';

/**
 * A section sends its first request. Whoever writes by hand may forget the separator before the next, or link a file
 * that holds one, so each further one fails; only an inherited one gives way, as other inherited blocks do. Those stand
 * behind the first `ownCount` blocks. The blocks of further requests are taken out, or a builder of another protocol
 * would send one of them. Checks that a separator parts from their request would pass without being made.
 */
export function separateRequests(
  blocks: PelmBlock[],
  ownCount: number,
  hasOtherRequests: () => boolean,
): { blocks: PelmBlock[]; unsent: RunResult[] } {
  const [first, ...further] = blocks.filter(isRequestBlock);
  // A document without any request keeps its blocks for others to link.
  const losesChecks = !first && hasChecks(blocks.slice(0, ownCount)) && hasOtherRequests();
  if (further.length === 0) return { blocks, unsent: losesChecks ? [lostChecks] : [] };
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

const lostChecks: RunResult = {
  protocol: 'unknown',
  url: '',
  success: false,
  durationMs: 0,
  error:
    'Not checked: this section has assertions or a post-request script, but no request. Remove the request-separator between them.',
};

function hasChecks(content: PelmBlock[]): boolean {
  const section = { type: 'doc', content };
  return (
    getTable('assertions-table', section).length > 0 ||
    findNodes(section, 'post_request_block').some((block) => textAttribute(block, 'body').trim() !== '')
  );
}
