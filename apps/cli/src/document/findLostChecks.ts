import { findNodes, getTable, textAttribute } from '@pelmor/engine';
import type { PelmBlock } from '@pelmor/sdk';
import { loadedPlugins } from '../plugins/loadActivePlugins';
import type { RunResult } from './RunResult';

/**
 * The failure of a section without a request whose checks would otherwise pass without being made: a separator parts
 * them from their request. A document without any request keeps its blocks for others to link.
 */
export function findLostChecks(
  content: PelmBlock[],
  label: string | undefined,
  hasOtherRequests: () => boolean,
): RunResult | undefined {
  const section = { type: 'doc', content };
  const scripts = findNodes(section, 'post_request_block');
  // With `--no-scripts`, none is missed.
  const hasScript =
    loadedPlugins().includes('pelmor-scripts') &&
    scripts.some((block) => textAttribute(block, 'body').trim() !== '');
  if (!hasScript && getTable('assertions-table', section).length === 0) return undefined;
  if (!hasOtherRequests()) return undefined;
  const error = `Not checked: ${label ? `the section "${label}"` : 'a section'} has assertions or a post-request script, but no request. Remove the request-separator between them.`;
  return { protocol: 'unknown', url: '', success: false, durationMs: 0, error };
}
