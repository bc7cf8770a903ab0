export { type InheritedDocument, mergeInheritedBlocks } from './blocks/mergeInheritedBlocks';
export { parsePelmBlocks, parsePelmBlockYaml } from './blocks/parsePelmBlocks';
export { splitSections } from './blocks/splitSections';
export {
  rowsToTableNode,
  rowsToTableNode as tableRowsToTableNode,
  type TableRowsForm,
} from './blocks/tableRows';
export type { DocumentSchema } from './DocumentSchema';
export {
  documentJsonToMarkdown,
  documentJsonToMarkdown as prosemirrorToMarkdown,
  type WriteOptions,
} from './documentJsonToMarkdown';
export { parseMarkdown } from './parseMarkdown';
