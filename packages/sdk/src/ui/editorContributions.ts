// What a page plugin adds to the document editor.
import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import type { IconComponent } from './contributions';

export interface SlashCommand {
  name: string;
  label: string;
  /** The trigger shown at the right of the row, such as "/headers". */
  slash: string;
  /** Further words that find the command. */
  aliases?: string[];
  /** A section takes at most one such block. Of the node types in `compareKeys`, those of which it takes one count as one. */
  singleton?: boolean;
  compareKeys?: string[] | ((section: readonly Node[]) => string[]);
  iconName?: string;
  description?: string;
  action(editor: Editor): unknown;
}

export interface SlashGroup {
  name: string;
  title: string;
  commands: SlashCommand[];
}

type Attributes = Record<string, unknown>;

/** How the outline and the block menu show a block type. */
export interface BlockOutlineMeta {
  label?: string;
  /** A name of the icon set, or a component. */
  icon?: string | IconComponent;
  docsUrl?: string | ((attributes: Attributes, block?: Node) => string | undefined);
  /** The outline leaves such blocks out. */
  skip?: boolean;
  /** The outline lists the block's children in its place. */
  transparent?: boolean;
  /** The block isn't listed, but sets a field of its section: `methodText` or `urlText`. */
  asSectionField?(attributes: Attributes, text: string): { field: string; value: string } | null | undefined;
  getPreview?(attributes: Attributes, text: string): string | undefined;
  getRowCount?(attributes: Attributes, childCount: number, text: string, block: Node): number | undefined;
}

export interface TableSuggestion {
  label: string;
  description?: string;
}

export interface TableSuggestionContext {
  /** The texts of the cursor's row, by column number. */
  rowContext: Record<number, string>;
  tabId?: string;
}

/** What the cells of a table suggest, by column number from 0. */
export type TableSuggestions = Record<
  number,
  TableSuggestion[] | ((context: TableSuggestionContext) => TableSuggestion[])
>;

/** Puts a curl command into the editor, and answers whether it did. */
export type CurlImporter = (text: string, editor: Editor) => boolean | Promise<boolean>;

/** The application only keeps these for other plugins, who agree on their arguments. */
export type CurlHelper = (...values: never[]) => unknown;
