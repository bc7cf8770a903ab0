import type { BlockNode } from '@pelmor/contract';
import { type DocumentSchema, type ParseCache, parseMarkdown } from '@pelmor/document';

/** Blocks have only the ids that the text gives them: made-up ones would keep edited paragraphs from pairing. */
export const parseDiffBlocks = (text: string, schema: DocumentSchema, cache?: ParseCache): BlockNode[] =>
  text.trim() ? (parseMarkdown(text, schema, cache).content ?? []) : [];
