import type { BlockNode } from '@pelmor/contract';
import type { Node } from '@tiptap/pm/model';
import type { EditorView } from '@tiptap/pm/view';

/** Claims a block type. Inside its blocks, typed and pasted text is taken literally, and Mod+A selects the block first. */
export interface PasteBlockOwner {
  blockType: string;
  /** Whether other plugins may register a `PasteBlockExtension` for the type. */
  allowExtensions?: boolean;
  /** Normalises a block that is pasted as JSON. */
  processBlock?(block: BlockNode): BlockNode;
  /** For a paste inside such a block; true when it has been dealt with. `html` is empty when there is none. */
  handlePasteInside?(text: string, html: string, node: Node, view: EditorView): boolean;
}

/** Changes the pasted blocks of another plugin, after their owner. */
export interface PasteBlockExtension {
  blockType: string;
  extendBlock(block: BlockNode, context: { isTransient: true }): BlockNode;
}

/** Turns pasted or imported text of some form, such as a curl command, into blocks. */
export interface PastePatternHandler {
  canHandle(text: string, html?: string): boolean;
  /** True when it has inserted something. */
  handle(text: string, html: string | undefined, view: EditorView): boolean;
}
