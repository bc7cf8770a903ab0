/** One node of a document as the editor's JSON holds it. */
export interface BlockNode {
  type: string;
  attrs?: Record<string, unknown>;
  content?: BlockNode[];
  marks?: DocumentMark[];
  text?: string;
}

export interface DocumentMark {
  type: string;
  attrs?: Record<string, unknown>;
}

/** A whole document; `content` lists its top-level blocks. */
export interface DocumentJson extends BlockNode {
  type: 'doc';
  content: BlockNode[];
}

/**
 * One `pelm` block as it was written, read without a schema: a `content` that is a string stands for one
 * text node, and types that nobody knows stay.
 */
export interface PelmBlock {
  type: string;
  attrs?: Record<string, unknown>;
  content?: PelmBlock[] | string;
  marks?: DocumentMark[];
  text?: string;
}

/** The blocks from one `request-separator` to the next; the separator itself is not among them. */
export interface BlockSection {
  /** Absent for the blocks before the first separator. */
  label?: string;
  blocks: PelmBlock[];
}

export interface BlockOwner {
  pluginId: string;
  pluginName: string;
  pluginVersion: string;
}
