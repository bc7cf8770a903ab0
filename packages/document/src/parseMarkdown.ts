import type { BlockNode, DocumentJson } from '@pelmor/contract';
import { parseBlockFence } from './blocks/parseBlockFence';
import { splitBlock } from './blocks/readBlock';
import { readMarkdown } from './markdown/readMarkdown';
import { setAside } from './markdown/setAside';
import { coreSchema } from './schema/coreSchema';
import type { DocumentSchema } from './schema/DocumentSchema';
import { findPelmFences, type PelmFence } from './text/findPelmFences';
import { findBodyStart } from './text/frontMatter';

function readFence({ body }: PelmFence, schema: DocumentSchema): BlockNode[] {
  try {
    const node = parseBlockFence(body, schema);
    const isRaw = node.attrs?.body === body || node.attrs?.rawText === body;
    // Where a closing fence was lost, the document goes on inside the block.
    return isRaw ? [node] : [node, ...parseProse(splitBlock(body).rest, schema)];
  } catch {
    if (body === '') return [{ type: 'paragraph' }];
    const marks = 'source' in schema.marks ? [{ type: 'source', attrs: { isBlock: true } }] : undefined;
    return [{ type: 'paragraph', content: [{ type: 'text', ...(marks ? { marks } : {}), text: body }] }];
  }
}

/** Reads a document's body, from a place outside all blocks to its end. */
export function parseBody(text: string, schema: DocumentSchema, from = findBodyStart(text)): BlockNode[] {
  const fences = findPelmFences(text);
  const readBlockAt = (index: number) => {
    const fence = fences[index];
    return fence ? readFence(fence, schema) : [];
  };
  const whole = readMarkdown(setAside(text, from, fences), fences.length, schema, readBlockAt);
  if (whole) return whole;
  // Prose that would swallow a block (an HTML tag right before it) is read apart from it.
  const pieces: BlockNode[] = [];
  let at = from;
  for (const [index, fence] of fences.entries()) {
    pieces.push(...parseProse(text.slice(at, fence.start), schema), ...readBlockAt(index));
    at = fence.end;
  }
  return [...pieces, ...parseProse(text.slice(at), schema)];
}

function parseProse(text: string, schema: DocumentSchema): BlockNode[] {
  if (text.trim() === '') return [];
  return readMarkdown(setAside(text, 0, []), 0, schema, () => []) ?? [];
}

/**
 * Reads a document's text into the editor's JSON. It never fails: a block that can't be read becomes a paragraph of
 * its text. Blocks keep the `uid` that the text gives them; none is made up.
 */
export function parseMarkdown(text: string, schema: DocumentSchema = coreSchema): DocumentJson {
  const content = parseBody(text.replace(/\r\n?/g, '\n'), schema);
  return { type: 'doc', content: content.length > 0 ? content : [{ type: 'paragraph' }] };
}
