import type { BlockNode, DocumentJson } from '@pelmor/contract';
import { parseMarkdown } from '../parseMarkdown';
import type { DocumentSchema } from '../schema/DocumentSchema';
import { type BlockCache, LinkExpander, type LinkOptions, type ProjectFileReader } from './LinkExpander';

export interface DocumentLinkOptions extends LinkOptions {
  reader: ProjectFileReader;
  schema: DocumentSchema;
}

export interface LinkedBlockOptions extends DocumentLinkOptions {
  /** The blocks that the page has read already; what is read here is added. */
  cache?: BlockCache<BlockNode> | undefined;
  /** Reads every source anew and renews the cache. */
  forceRefresh?: boolean | undefined;
}

function expander(options: LinkedBlockOptions): LinkExpander<BlockNode> {
  const { cache, forceRefresh, reader, schema } = options;
  const renewed = cache && { get: () => undefined, set: cache.set.bind(cache) };
  return new LinkExpander<BlockNode>(
    reader,
    (text) => parseMarkdown(text, schema).content,
    options,
    forceRefresh ? renewed : cache,
  );
}

/** A copy of a document in which every linked block is replaced by the block it points to. */
export async function expandLinkedBlocksInDoc(
  document: DocumentJson,
  options: LinkedBlockOptions,
): Promise<DocumentJson> {
  if (!Array.isArray(document.content)) return document;
  return { ...document, content: await expander(options).expandBlocks(document.content) };
}

/**
 * A copy of a document in which every top-level linked file is replaced by the blocks it brings. These may hold
 * linked blocks, so this comes before `expandLinkedBlocksInDoc`.
 */
export async function expandLinkedFilesInDoc(
  document: DocumentJson,
  options: DocumentLinkOptions,
): Promise<DocumentJson> {
  if (!Array.isArray(document.content) || !document.content.some(({ type }) => type === 'linkedFile')) {
    return document;
  }
  return { ...document, content: await expander(options).expandFiles(document.content) };
}
