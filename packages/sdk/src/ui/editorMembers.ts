import type { Extension } from '@codemirror/state';
import type { EditorView as CodeEditorView } from '@codemirror/view';
import type { DocumentJson } from '@pelmor/contract';
import type { AnyExtension, Editor, NodeViewRenderer } from '@tiptap/core';
import type { Schema } from '@tiptap/pm/model';
import type { Plugin } from '@tiptap/pm/state';
import type { DecorationSet } from '@tiptap/pm/view';
import type { NodeViewWrapper } from '@tiptap/react';
import type { ComponentProps, ComponentType, ReactNode } from 'react';
import type { StoreApi, UseBoundStore } from 'zustand';
import type { DocumentFormat } from '../DocumentFormat';
import type { BlockDecorationsOptions, BlockViewOptions, RequestBlockHeaderProps } from './blockViews';
import type { CodeEditorProps, CustomVariableHighlighter } from './codeEditor';
import type {
  BlockOutlineMeta,
  CurlHelper,
  CurlImporter,
  SlashCommand,
  SlashGroup,
  TableSuggestions,
} from './editorContributions';
import type { PasteBlockExtension, PasteBlockOwner, PastePatternHandler } from './paste';

export interface ActiveCodeEditor {
  getText(): string;
  _view: CodeEditorView;
}

/** The members of the context that add to the editors. */
export interface EditorMembers {
  /** Adds a group to the slash menu. */
  addPelmorSlashGroup(group: SlashGroup): void;
  /** The groups that plugins have added so far. */
  getPelmorSlashGroups(): SlashGroup[];
  /** Adds a command to the group that is named after the plugin, making that group if needed. */
  addPelmorSlashCommand(command: SlashCommand): void;
  /** Adds a node type, a mark or a behaviour to the document editor. */
  registerPelmorExtension(extension: AnyExtension): void;
  /** Removes every document editor extension of that name. */
  unregisterPelmorExtension(name: string): void;
  /** Adds an extension to every code editor. */
  registerCodeEditorExtension(extension: Extension): void;
  /** Removes that very extension again. */
  unregisterCodeEditorExtension(extension: Extension): void;
  /** Lets other documents link to blocks of these types. */
  registerLinkableNodeTypes(types: string[]): void;
  /** Names node types for menus, links and, where they hold code, screen readers. */
  registerNodeDisplayNames(names: Record<string, string>): void;
  /** Says how the outline lists blocks, by type. */
  registerBlockOutlineMeta(meta: Record<string, BlockOutlineMeta>): void;
  /** Gives block types the help that their headers show. */
  registerBlockHelp(help: Record<string, ComponentType>): void;
  /** Says what the cells of a table block suggest. */
  registerTableSuggestions(tableType: string, suggestions: TableSuggestions): void;
  /** Gives the variables of a prefix a colour of their own, until the page is reloaded. */
  registerVariableHighlighter(highlighter: CustomVariableHighlighter): void;
  project: {
    /** The document editor of the active tab for "pelmor", else its code editor. */
    getActiveEditor<Kind extends string>(
      kind: Kind,
    ): (Kind extends 'pelmor' ? Editor : ActiveCodeEditor) | null;
  };
  helpers: {
    /** Reads `.pelm` text with the schema of the active document editor, and throws without one. */
    parsePelm(text?: string): DocumentJson;
    /** Writes a document, given as the text of its JSON, as `.pelm` text. */
    prosemirrorToMarkdown(documentJson: string, schema: Schema): string;
    /** Loads what reads and writes documents. */
    loadDocumentFormat(): Promise<DocumentFormat>;
    /** A copy of a document in which every linked block is replaced by the block that it points to. */
    expandLinkedBlocksInDoc(document: DocumentJson): Promise<DocumentJson>;
    /** The document editor's own extensions, without those of plugins. */
    getPelmorExtensions(): AnyExtension[];
    /** The store whose `unsaved` holds the drafts of the tabs, by tab id. */
    useEditorStore: UseBoundStore<
      Pick<StoreApi<{ unsaved: Record<string, string> }>, 'getState' | 'getInitialState' | 'subscribe'>
    >;
  };
  ui: {
    /** The classes that give text the look of a document. */
    getProseClasses(): string;
    /** The same in the size of previews. */
    getPreviewProseClasses(): string;
    /** The view of a block for `addNodeView`; its React parts are drawn near the viewport only, so long documents stay quick. */
    blockView(options: BlockViewOptions): NodeViewRenderer;
    /** Draws a far block's view at once, before the focus is put into it. */
    drawBlockNow(dom: Node | null): void;
    /** An editor plugin whose decorations are made anew only for the blocks that an edit changed. */
    blockDecorations(options: BlockDecorationsOptions): Plugin<DecorationSet>;
    components: {
      /** The code editor, for a block's `body` or for a text of the plugin's own. */
      CodeEditor: ComponentType<CodeEditorProps>;
      /** The title bar of a block, with its help. */
      RequestBlockHeader: ComponentType<RequestBlockHeaderProps>;
      /** The help button alone. */
      BlockHelpTooltip: ComponentType<{ helpContent?: ReactNode }>;
      /** The root of a node view that is all React. */
      NodeViewWrapper: typeof NodeViewWrapper;
      /** These four are the HTML elements in the application's look. */
      Table: ComponentType<ComponentProps<'table'>>;
      TableBody: ComponentType<ComponentProps<'tbody'>>;
      TableRow: ComponentType<ComponentProps<'tr'>>;
      TableCell: ComponentType<ComponentProps<'td'>>;
    };
  };
  paste: {
    /** Claims a block type; its first owner keeps it. */
    registerBlockOwner(owner: PasteBlockOwner): void;
    /** Changes pasted blocks of a type whose owner is registered and allows it. */
    registerBlockExtension(extension: PasteBlockExtension): void;
    /** Offers to turn pasted text into blocks. */
    registerPatternHandler(handler: PastePatternHandler): void;
    /** Offers to turn an imported curl command into blocks. */
    registerCurlImporter(importer: CurlImporter): void;
    /** Shows the notes on a pasted curl command, and offers to move its secrets to private variables. `replace` gets the command that refers to them, and is false when the pasted request is no longer there. */
    reportCurl(curl: string, notes: string[], replace: (curl: string) => boolean): void;
    /** Offers the plugin's way to add headers to a curl command; a later one replaces it. */
    registerCurlHeaderExtender(extender: CurlHelper): void;
    /** Offers the plugin's way to read credentials from a curl command; a later one replaces it. */
    registerCurlAuthParser(parser: CurlHelper): void;
    /** The header extenders of all plugins. */
    getCurlHeaderExtenders(): CurlHelper[];
    /** The credential parsers of all plugins. */
    getCurlAuthParsers(): CurlHelper[];
  };
}
