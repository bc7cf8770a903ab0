// Ready-made parts for the blocks of a request, so that those of every plugin look and act alike.
import type { BlockNode } from '@pelmor/contract';
import type { Editor, Node as NodeExtension } from '@tiptap/core';
import type { Node, Schema } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import type { ComponentProps, ComponentType } from 'react';
import type { BlockViewProps } from './blockViews';
import type { CodeEditorProps } from './codeEditor';
import type { BlockOutlineMeta, TableSuggestions } from './editorContributions';

/** A block type with all that the editor must know of it. */
export interface BlockDefinition {
  node: NodeExtension;
  /** Its name in its header, in menus, links and the outline. */
  label: string;
  /** A name of the icon set. */
  icon: string;
  /** Paragraphs, in which `backticks` mark code, and an example in the data font. */
  help: { text: string[]; example: string };
  /** Of what a section takes one, such as "body": of the block's own type when absent. The manifest names requests. */
  singleton?: string | false;
  /** Of the table in it. */
  columns?: TableColumns;
  slash?: BlockSlash;
  /** What the cells of its table suggest. */
  suggestions?: TableSuggestions;
  outline?: BlockOutlineMeta;
  /** What is wrong with the block, shown at its foot. Asked again when any block of its section changes. */
  notice?(block: Node, section: readonly Node[]): string | undefined;
  /** The names of the variables that it sets before its section is sent. The document doesn't mark them as unknown. */
  variables?(block: Node): string[];
}

export interface TableColumns {
  /** Above the cells. */
  labels: string[];
  /** False where a row can't be switched off. */
  enabled?: boolean;
  /** Each row says whether its variables must have values. */
  required?: boolean;
}

export interface BlockSlash {
  /** The trigger without its slash. */
  word: string;
  aliases?: string[];
  /**
   * What is inserted, given the section's blocks; an empty block when absent. The first block takes the cursor. Where
   * the section already has what it takes only one of, the command is off.
   */
  create?(section: readonly Node[]): BlockNode | BlockNode[];
}

export interface BlockNodeOptions {
  name: string;
  /** The defaults by name. `uid` and `importedFrom` are added. */
  attributes?: Record<string, unknown>;
  /** A content expression, in which no name has a hyphen; without one the block has only attributes. */
  content?: string;
  /** For a part of another block: it has no frame, and can't stand alone. */
  isPart?: boolean;
  /** The header's title: the registered label when absent, no header when null. */
  title?: string | null;
  /** Drawn in the header, before the help button. */
  Actions?: ComponentType<BlockViewProps>;
  /** Drawn below the content. */
  Body?: ComponentType<BlockViewProps>;
  /** The room that is kept for `Body` until it is drawn, in pixels. */
  bodyHeight?: number | ((node: Node) => number);
}

export interface CodeBlockOptions
  extends Omit<BlockNodeOptions, 'content' | 'bodyHeight'>,
    Pick<CodeEditorProps, 'validateFn'> {
  /** "json" brings a Format button and marks mistakes. */
  lang: string | ((node: Node) => string);
  /** Drawn above the editor, in `aboveHeight` pixels or more. */
  Above?: ComponentType<BlockViewProps>;
  aboveHeight?: number;
  /** False while the block has no use for its `body`. */
  showsCode?(node: Node): boolean;
  /** A React hook with the extensions of this block's editor. */
  useExtensions?(properties: BlockViewProps): CodeEditorProps['extensions'];
  /** A React hook in place of `validateFn`, for a check that depends on the block. New extensions repeat the check. */
  useValidateFn?(properties: BlockViewProps): CodeEditorProps['validateFn'];
}

/** A text of one line in a request. */
export interface LineField {
  /** A method is coloured and offers its `choices`; an address has the Run button. */
  role: 'title' | 'method' | 'address';
  /** Shown while it is empty. */
  hint?: string;
  choices?: string[];
}

export interface BlockSelectProps {
  /** Names the choice for screen readers. */
  label: string;
  value: string;
  /** The labels by value. */
  options: Record<string, string>;
  readOnly?: boolean;
  /** Called when the menu has closed, so it may move the focus. */
  onChange(value: string): void;
}

export interface ChosenFile {
  /** Relative for a file in the project, else absolute. */
  filePath: string;
  filename: string;
  isExternal: boolean;
}

export type FileFilters = { name: string; extensions: string[] }[];

export interface FilePickerProps {
  filePath: string | null;
  /** The button's text while there is no file; "Choose file" when absent. */
  chooseLabel?: string;
  filters?: FileFilters;
  readOnly?: boolean;
  /** Null when the file is removed. */
  onChange(file: ChosenFile | null): void;
}

export interface PickRow {
  label: string;
  /** Below the label, and searched with it. */
  hint?: string;
  /** At the right end. */
  badge?: string;
}

export interface PickOptions<Row extends PickRow> {
  title: string;
  placeholder: string;
  /** Called when the list opens; the reason of a failure is shown in its place. */
  load(): Promise<Row[]>;
  onPick(row: Row): void;
}

export interface BlockKit {
  /**
   * Registers blocks with their help, names, outline entries and paste owners, lets documents link to them, and adds one
   * slash group of that title. `parts` are the node types inside them.
   */
  register(title: string, blocks: BlockDefinition[], parts?: NodeExtension[]): void;
  /** A framed block with a header. */
  node(options: BlockNodeOptions): NodeExtension;
  /** A block whose attribute `body` stands in a code editor. */
  codeNode(options: CodeBlockOptions): NodeExtension;
  /** A block that is one line of fields, such as "method url". */
  lineNode(name: string, content: string): NodeExtension;
  /** A field for a `lineNode`, or an address as a row of any other block. */
  fieldNode(name: string, field: LineField): NodeExtension;
  /** The JSON of a table with these texts; of one empty row of two cells without any. */
  table(rows?: string[][]): BlockNode;
  /** Puts blocks above the cursor's paragraph, and the cursor into the first. */
  insert(editor: Editor, blocks: BlockNode | BlockNode[]): void;
  /** The section around a position, with its top-level blocks. */
  sectionAt(doc: Node, pos: number): { blocks: readonly { node: Node; pos: number }[] };
  /** Starts a section below the block with the transaction's selection, and moves the cursor there. */
  startSection(tr: Transaction): void;
  /** An empty paragraph to go on typing in. It isn't saved while it is empty. */
  placeToType(schema: Schema): Node;
  /** Whether a block is a copy from another document, or stands in a preview. */
  isReadOnly(properties: Pick<BlockViewProps, 'editor' | 'node'>): boolean;
  /** Asks the user for a file; null when they chose none. */
  chooseFile(filters?: FileFilters): Promise<ChosenFile | null>;
  /** Opens a list to search and choose from. */
  pick<Row extends PickRow>(options: PickOptions<Row>): Promise<void>;
  /** A quiet button for a header. Pressing it leaves the cursor where it is. */
  Action: ComponentType<ComponentProps<'button'>>;
  /** A choice for a header. */
  Select: ComponentType<BlockSelectProps>;
  /** A row of 40 px with a file's name and size, Choose and Remove; it marks a missing file and one outside the project. */
  FilePicker: ComponentType<FilePickerProps>;
}
