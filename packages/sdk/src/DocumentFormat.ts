import type { BlockNode } from '@pelmor/contract';

/** Documents without an editor. Blocks of plugins are written as they are given, and aren't read. */
export interface DocumentFormat {
  /** The top-level nodes of a text. */
  read(text: string): BlockNode[];
  /** The text of a new `.pelm` file. */
  write(nodes: BlockNode[]): string;
  /** The same without front matter, for a `.md` file. */
  writeMarkdown(nodes: BlockNode[]): string;
}
