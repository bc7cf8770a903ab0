export { type InheritedDocument, mergeInheritedBlocks } from './blocks/mergeInheritedBlocks';
export { parseBlockFence } from './blocks/parseBlockFence';
export {
  type BlockCheck,
  checkPelmBlocks,
  parsePelmBlocks,
  parsePelmBlockYaml,
} from './blocks/parsePelmBlocks';
export { readBlock } from './blocks/readBlock';
export { eachSection, splitSections } from './blocks/splitSections';
export {
  rowsToTableNode,
  rowsToTableNode as tableRowsToTableNode,
  type TableRowsForm,
  tableToYamlRows,
} from './blocks/tableRows';
export { collapseTextContent, writeBlock } from './blocks/writeBlock';
export {
  createMarkdownSerializer,
  documentJsonToMarkdown,
  documentJsonToMarkdown as prosemirrorToMarkdown,
  type WriteOptions,
} from './documentJsonToMarkdown';
export { parseMarkdown } from './parseMarkdown';
export {
  coreMarkTypes,
  coreNodeTypes,
  coreSchema,
  createDocumentSchema,
  hasUid,
  typesWithTopLevelUid,
} from './schema/coreSchema';
export type { AttributeSpec, DocumentSchema, MarkTypeSpec, NodeTypeSpec } from './schema/DocumentSchema';
export {
  blockOwnership,
  placeholderNodeType,
  preserveUnknownNodes,
  registerBlockOwnership,
  restorePreservedNodes,
} from './schema/preservedBlocks';
export { addFrontMatter, type FrontMatterOptions } from './text/addFrontMatter';
export { findPelmFences, type PelmFence } from './text/findPelmFences';
