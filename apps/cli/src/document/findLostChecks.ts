import { resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { BlockSection } from '@pelmor/contract';
import { linkedBlockKey } from '@pelmor/document';
import { findNodes, getTable, textAttribute } from '@pelmor/engine';
import { pathInside } from '@pelmor/engine/node';
import type { PelmBlock } from '@pelmor/sdk';
import { isRequestBlock } from '../plugins/blockSchemas';
import { loadedPlugins } from '../plugins/loadActivePlugins';
import type { RunResult } from './RunResult';
import { readProjectLinks } from './readProjectLinks';

/** What the documents below a root link; read once for a run, and only when a section needs it. */
export type ProjectLinks = Map<string, Set<string>>;

interface RunDocument {
  path: string;
  /** The folder that links begin at. */
  root: string;
  readBlocks(): PelmBlock[];
  projectLinks: ProjectLinks;
}

/**
 * The failure of a section without a request whose checks would otherwise pass without being made: a separator parts
 * them from their request. Those of a document without any request are there for others to link, and so are those that
 * another document does link.
 */
export function findLostChecks(
  { label, blocks }: BlockSection,
  document: RunDocument,
): RunResult | undefined {
  if (!holdsChecks(blocks)) return undefined;
  const all = document.readBlocks();
  const start = all.findIndex(
    (block, index) => all[index - 1]?.attrs?.label === label && isDeepStrictEqual(block, blocks[0]),
  );
  const separator = all[start - 1];
  // A section that a linked document brings is that one's own matter.
  const own = textAttribute(separator, 'importedFrom')
    ? blocks.filter((block) => !textAttribute(block, 'importedFrom'))
    : blocks;
  if (!holdsChecks(own) || !all.some(isRequestBlock) || isLinked([separator, ...own], document))
    return undefined;
  const error = `Not checked: ${label ? `the section "${label}"` : 'a section'} has assertions or a post-request script, but no request, and no document links them. Remove the request-separator between them and their request.`;
  return { protocol: 'unknown', url: '', success: false, durationMs: 0, error };
}

function holdsChecks(content: PelmBlock[]): boolean {
  const section = { type: 'doc', content };
  if (getTable('assertions-table', section).length > 0) return true;
  // With `--no-scripts`, none is missed.
  if (!loadedPlugins().includes('pelmor-scripts')) return false;
  return findNodes(section, 'post_request_block').some((script) => {
    const comments = textAttribute(script, 'language') === 'python' ? /#.*/g : /\/\*[\s\S]*?(\*\/|$)|\/\/.*/g;
    return textAttribute(script, 'body').replace(comments, '').trim() !== '';
  });
}

/** Whether a document of the project links one of the blocks, their section, or the whole document. */
function isLinked(blocks: (PelmBlock | undefined)[], { path, root, projectLinks }: RunDocument): boolean {
  const file = pathInside(root, resolve(path));
  if (!file) return false;
  const links = projectLinks.get(root) ?? readProjectLinks(root);
  projectLinks.set(root, links);
  return ['', ...blocks.map((block) => textAttribute(block, 'uid'))].some((uid) =>
    links.has(linkedBlockKey(file, uid)),
  );
}
