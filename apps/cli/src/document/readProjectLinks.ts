import { findPelmFences, linkedBlockKey, parsePelmBlockYaml } from '@pelmor/document';
import { childrenOf } from '@pelmor/engine';
import { readTextSync } from '@pelmor/engine/node';
import type { PelmBlock } from '@pelmor/sdk';
import { collectProjectDocuments } from './collectPelmFiles';

/** What the documents of a project link, as `linkedBlockKey` names it; a whole document has no uid. */
export function readProjectLinks(root: string): Set<string> {
  const links = new Set<string>();
  const note = (block: PelmBlock): void => {
    const { originalFile, blockUid, sectionUid } = block.attrs ?? {};
    if (originalFile) links.add(linkedBlockKey(String(originalFile), String(blockUid ?? sectionUid ?? '')));
    childrenOf(block).forEach(note);
  };
  for (const path of collectProjectDocuments(root)) {
    const text = readTextOf(path);
    if (!text.includes('originalFile')) continue;
    for (const { body } of findPelmFences(text)) {
      const block = body.includes('originalFile') && parsePelmBlockYaml(body);
      if (block) note(block);
    }
  }
  return links;
}

/** What is wrong with another document is told when it is run. */
function readTextOf(path: string): string {
  try {
    return readTextSync(path);
  } catch {
    return '';
  }
}
