import type { BlockNode } from '@pelmor/contract';
import type { PelmFence } from '../text/findPelmFences';

/**
 * A document's markdown in which everything that is not markdown (the insides of `pelm` blocks, file links) is
 * replaced by a word of its own, so that the markdown parser neither reads nor tears it.
 */
export interface SetAside {
  text: string;
  /** The number of the block whose word this is. */
  blockIndex(code: string): number | undefined;
  /** Puts the original text back. */
  restore(text: string): string;
  /** Splits a text at its file links. */
  splitFileLinks(text: string): (string | BlockNode)[];
}

const fileLink = /(?<!\\)\{\{fileLink\|([^|\n]*)\|([^|\n]*)\|(true|false)\}\}/g;

/** A word that a text doesn't hold, to stand for what is set aside of it. */
export function findFreeWord(text: string): string {
  let word = 'PELMASIDE';
  while (text.includes(word)) word += 'X';
  return word;
}

/** Sets aside what is not markdown between two places of a text; `fences` are the blocks that lie there. */
export function setAside(
  text: string,
  word: string,
  from: number,
  to: number,
  fences: readonly PelmFence[],
): SetAside {
  const links: RegExpExecArray[] = [];
  const replaceLinks = (prose: string) =>
    prose.includes('{{fileLink|')
      ? prose.replace(
          fileLink,
          (...match) => `${word}L${links.push(match as unknown as RegExpExecArray) - 1}E`,
        )
      : prose;
  let result = '';
  let at = from;
  for (const [index, fence] of fences.entries()) {
    result += `${replaceLinks(text.slice(at, fence.start))}\`\`\`pelm\n${word}B${index}E\n\`\`\``;
    at = fence.end;
  }
  result += replaceLinks(text.slice(at, to));
  const anyWord = new RegExp(`${word}([BL])(\\d+)E`, 'g');
  const blockWord = new RegExp(`^${word}B(\\d+)E$`);
  const linkWord = new RegExp(`${word}L(\\d+)E`);
  return {
    text: result,
    blockIndex(code) {
      const found = blockWord.exec(code)?.[1];
      return found === undefined ? undefined : Number(found);
    },
    restore(value) {
      if (!value.includes(word)) return value;
      return value.replace(anyWord, (_, kind: string, index: string) =>
        kind === 'B' ? (fences[Number(index)]?.body ?? '') : (links[Number(index)]?.[0] ?? ''),
      );
    },
    splitFileLinks(value) {
      if (!value.includes(word)) return [value];
      return value.split(linkWord).map((part, index) => {
        const link = index % 2 === 1 ? links[Number(part)] : undefined;
        if (!link) return this.restore(part);
        const attrs = { filePath: link[1] ?? '', filename: link[2] ?? '', isExternal: link[3] === 'true' };
        return { type: 'fileLink', attrs };
      });
    },
  };
}
