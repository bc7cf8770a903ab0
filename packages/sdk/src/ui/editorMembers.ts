import type { Extension } from '@codemirror/state';
import type { AnyExtension } from '@tiptap/core';
import type { ComponentType } from 'react';
import type {
  BlockOutlineMeta,
  CurlHelper,
  CurlImporter,
  SlashCommand,
  SlashGroup,
  TableSuggestions,
} from './editorContributions';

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
  /** Names node types for menus and links. */
  registerNodeDisplayNames(names: Record<string, string>): void;
  /** Says how the outline lists blocks, by type. */
  registerBlockOutlineMeta(meta: Record<string, BlockOutlineMeta>): void;
  /** Gives block types the help that their headers show. */
  registerBlockHelp(help: Record<string, ComponentType>): void;
  /** Says what the cells of a table block suggest. */
  registerTableSuggestions(tableType: string, suggestions: TableSuggestions): void;
  paste: {
    /** Offers to turn an imported curl command into blocks. */
    registerCurlImporter(importer: CurlImporter): void;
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
