import { realpathSync } from 'node:fs';
import {
  brokenBlock,
  expandLinkedBlockNodes,
  expandLinkedFileNodes,
  type LinkProblem,
  LinkProgress,
} from '@pelmor/document';
import { createProjectFileReader } from '@pelmor/document/node';
import { childrenOf } from '@pelmor/engine';
import { readTextSync } from '@pelmor/engine/node';
import type { PelmBlock } from '@pelmor/sdk';

/** The detour through the thread pool takes milliseconds on a busy machine. */
const files = { readFile: readTextSync, realpath: realpathSync.native };

/** Puts what links point to in their place. A link that leads nowhere fails its request. */
export async function followLinks(blocks: Iterable<PelmBlock>, root: string): Promise<PelmBlock[]> {
  const reader = createProjectFileReader(root, files);
  const problems: LinkProblem[] = [];
  const onProblem = (problem: LinkProblem) => problems.push(problem);
  const options = { onProblem, progress: new LinkProgress() };

  const withFiles: PelmBlock[] = [];
  for (const block of blocks) {
    withFiles.push(...(await expandLinkedFileNodes([block], reader, options)));
    withFiles.push(...problems.splice(0).map(({ message }) => brokenBlock(message)));
  }
  const expanded = await expandLinkedBlockNodes(withFiles, reader, options);
  return problems.length === 0
    ? expanded
    : expanded.map((block) => {
        const link = findLink(block);
        const problem = problems.find(({ uid }) => uid === link?.attrs?.blockUid);
        return link ? brokenBlock(problem?.message ?? 'A linked block is missing') : block;
      });
}

function findLink(block: PelmBlock): PelmBlock | undefined {
  return block.type === 'linkedBlock' ? block : childrenOf(block).map(findLink).find(Boolean);
}
