export { blockToMarkdownPreview } from './blocks/blockToMarkdownPreview';
export { type InheritedDocument, mergeInheritedBlocks } from './blocks/mergeInheritedBlocks';
export { parseBlockFence } from './blocks/parseBlockFence';
export {
  type BlockCheck,
  checkPelmBlocks,
  parsePelmBlocks,
  parsePelmBlockYaml,
} from './blocks/parsePelmBlocks';
export { readBlock } from './blocks/readBlock';
export { brokenBlock, describeBrokenBlock, readBlocks } from './blocks/readBlocks';
export { eachSection, splitSections } from './blocks/splitSections';
export {
  rowsToTableNode,
  rowsToTableNode as tableRowsToTableNode,
  type TableRowsForm,
  tableToYamlRows,
} from './blocks/tableRows';
export { collapseTextContent, writeBlock } from './blocks/writeBlock';
export { alike, isProse, partsOf } from './conflicts/alike';
export { findConflicts } from './conflicts/findConflicts';
export { type ConflictGroup, groupConflictsByBlock } from './conflicts/groupConflictsByBlock';
export { markDisputes } from './conflicts/markDisputes';
export { meaningOf } from './conflicts/meaningOf';
export { type MergedVersions, mergeDocuments, shownConflicts } from './conflicts/mergeDocuments';
export { mergeLines } from './conflicts/mergeLines';
export { type PairedBlock, pairBlocks } from './conflicts/pairBlocks';
export {
  type ConflictSegment,
  conflictSideLabels,
  findOpenMarkers,
  hunksOf,
  markerOf,
  parseConflictMarkers,
  type SideLabels,
} from './conflicts/parseConflictMarkers';
export { keepBothWhereSafe, resolveAllKeepBoth } from './conflicts/resolveAllKeepBoth';
export {
  applyChoicesByIndex,
  applyChoiceToAll,
  type ConflictChoice,
  resolveConflictHunk,
  resolveConflicts,
} from './conflicts/resolveConflicts';
export { validatePelmFile } from './conflicts/validatePelmFile';
export {
  createMarkdownSerializer,
  documentJsonToMarkdown,
  type WriteOptions,
} from './documentJsonToMarkdown';
export { expandLinkedBlockNodes, expandLinkedFileNodes } from './links/expandLinkedNodes';
export {
  type DocumentLinkOptions,
  expandLinkedBlocksInDoc,
  expandLinkedFilesInDoc,
  type LinkedBlockOptions,
} from './links/expandLinksInDoc';
export { findBlockByUid, getSectionBlocksByUid, withoutLeadingSeparator } from './links/findBlocks';
export {
  type BlockCache,
  type LinkOptions,
  type LinkProblem,
  LinkProgress,
  type ProjectFileReader,
} from './links/LinkExpander';
export { linkedBlockKey, normalizeProjectPath } from './links/projectPath';
export { sanitizePreviewDoc } from './links/sanitizePreviewDoc';
export { mostLinesOfPassage, type ParseCache, parseMarkdown } from './parseMarkdown';
export {
  buildResponseBlock,
  type LocatedBlock,
  type RecordableResult,
  type RecordOptions,
  recordResult,
  scanPelmBlocks,
} from './results/recordResult';
export { type ResultFiles, writeResultToFile } from './results/writeResultToFile';
export {
  coreMarkTypes,
  coreNodeTypes,
  coreSchema,
  createDocumentSchema,
  hasUid,
  typesWithTopLevelUid,
} from './schema/coreSchema';
export type { AttributeSpec, DocumentSchema, MarkTypeSpec, NodeTypeSpec } from './schema/DocumentSchema';
export { firstIdsOf } from './schema/firstIds';
export {
  blockOwnership,
  isPlaceholderType,
  placeholderNodeType,
  preserveUnknownNodes,
  registerBlockOwnership,
  restorePreservedNodes,
  UNDECLARED,
} from './schema/preservedBlocks';
export { addFrontMatter, type FrontMatterOptions } from './text/addFrontMatter';
export { diffFrontMatter, type FrontMatterChange } from './text/diffFrontMatter';
export { diffSequences, type Stretch } from './text/diffSequences';
export { countLines, findPelmFences, type PelmFence, withoutFences } from './text/findPelmFences';
export { replaceInDocument, type TextEdit } from './text/replaceInDocument';
export { WriteCache } from './text/WriteCache';
