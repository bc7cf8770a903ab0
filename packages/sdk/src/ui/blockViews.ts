import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import type { EditorState, PluginKey, Transaction } from '@tiptap/pm/state';
import type { Decoration, DecorationSet } from '@tiptap/pm/view';
import type { ComponentType, ReactNode } from 'react';

export interface BlockViewProps {
  editor: Editor;
  node: Node;
  getPos: () => number | undefined;
  updateAttributes: (attributes: Record<string, unknown>) => void;
}

/** A part of a block's view that is plain DOM. */
export interface BlockBody {
  dom: HTMLElement;
  /** Once, when the block comes near the viewport or is drawn by `drawBlockNow`. */
  near?(): void;
  update?(node: Node): void;
  destroy?(): void;
}

export interface BlockViewOptions {
  /** Drawn into a box of 32 px above the rest. */
  Header?: ComponentType<BlockViewProps>;
  /** Drawn below the node's content. */
  Body?: ComponentType<BlockViewProps>;
  /** The room that is kept for `Body` until it is drawn, in pixels. */
  bodyHeight?: number | ((node: Node) => number);
  createBody?(properties: BlockViewProps): BlockBody;
  className?: string;
  /** False for a block that draws its own frame, or none. */
  framed?: boolean;
}

export interface RequestBlockHeaderProps {
  title: string;
  actions?: ReactNode;
  /** The block's `importedFrom`. */
  importedDocumentId?: string | null;
  helpContent?: ReactNode;
  /** Without `helpContent`, the help that is registered for this node type is shown. */
  blockType?: string;
}

export interface BlockDecorationsOptions {
  key: PluginKey<DecorationSet>;
  /** For one top-level block at `pos`: on it or inside it. Widgets need a `key`, or they are drawn anew each time. */
  decorate(block: Node, pos: number, state: EditorState): Decoration[];
  /** For decorations that depend on other blocks: the stretch to make anew when the given one has changed. */
  widen?(changed: { from: number; to: number }, doc: Node): { from: number; to: number };
  /** Whether something else that the decorations depend on has changed. */
  redrawsAll?(transaction: Transaction): boolean;
}
