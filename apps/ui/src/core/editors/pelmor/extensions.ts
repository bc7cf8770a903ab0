import type { AnyExtension } from '@tiptap/core';
import { blockControls } from './blocks/blockControls';
import { blockNotices } from './blocks/blockNotices';
import { undoInCode } from './code/undoInCode';
import { lineFields } from './fields/lineFields';
import { findHighlight } from './find/findHighlight';
import { linkNodes } from './links/linkNodes';
import { codeBlock } from './nodes/codeBlock';
import { inlineCode } from './nodes/inlineCode';
import { link } from './nodes/link';
import { missingPluginBlock } from './nodes/missingPluginBlock';
import { prose } from './nodes/prose';
import { runtimeVariables } from './nodes/runtimeVariables';
import { sourceText } from './nodes/sourceText';
import { pasteHandler } from './paste/pasteHandler';
import { documentPreserver } from './schema/documentPreserver';
import { requestNodes } from './schema/requestNodes';
import { uniqueId } from './schema/uniqueId';
import { requestSeparator } from './sections/requestSeparator';
import { sectionIndicator } from './sections/sectionIndicator';
import { blockMultiSelect } from './selection/blockMultiSelect';
import { clickBesideBlocks } from './selection/clickBesideBlocks';
import { cmdAll } from './selection/cmdAll';
import { seamlessNavigation } from './selection/seamlessNavigation';
import { selectBeforeDeleting } from './selection/selectBeforeDeleting';
import { slashCommand } from './slash/slashCommand';
import { reqSuggestion, resSuggestion } from './suggestions/referenceSuggestions';
import { tableCellAutocomplete } from './suggestions/tableCellAutocomplete';
import { tableExtensions } from './tables/tableExtensions';
import { autoCloseBrackets } from './typing/autoCloseBrackets';
import { disableMarkdownInTables } from './typing/disableMarkdownInTables';
import { ignoreOverlayAttributes } from './typing/ignoreOverlayAttributes';
import { plainCells } from './typing/plainCells';
import { swallowModEnter } from './typing/swallowModEnter';
import { typeBelowSelectedBlock } from './typing/typeBelowSelectedBlock';
import { inlineVarSuggestion } from './variables/inlineVarSuggestion';
import { variableHighlighter } from './variables/variableHighlighter';
import { cursorBlocks } from './views/cursorBlocks';
import { hideSelectionFromReact } from './views/hideSelectionFromReact';
import { placeholder } from './views/placeholder';

// At equal priority, the handlers of a later extension run first.

/** The core of every document editor and preview. The extensions of plugins follow it. */
export const pelmorExtensions: AnyExtension[] = [
  ...prose,
  inlineCode,
  sourceText,
  ...tableExtensions,
  disableMarkdownInTables,
  plainCells,
  tableCellAutocomplete,
  clickBesideBlocks,
  codeBlock,
  ignoreOverlayAttributes,
  placeholder,
  slashCommand,
  autoCloseBrackets,
  swallowModEnter,
  cmdAll,
  pasteHandler,
  seamlessNavigation,
  selectBeforeDeleting,
  lineFields,
  blockControls,
  runtimeVariables,
  requestSeparator,
  missingPluginBlock,
  blockMultiSelect,
  link,
  ...linkNodes,
];

/** What follows the extensions of plugins. */
export const afterPluginExtensions: AnyExtension[] = [
  requestNodes,
  variableHighlighter,
  findHighlight,
  uniqueId,
  reqSuggestion,
  resSuggestion,
  // Whoever wraps `getJSON` after it gets the restored blocks.
  documentPreserver,
];

/** What only the editor of a tab has, and no preview. */
export const tabExtensions: AnyExtension[] = [
  // Far blocks aren't laid out.
  cursorBlocks,
  hideSelectionFromReact,
  sectionIndicator,
  blockNotices,
  typeBelowSelectedBlock,
  undoInCode,
  inlineVarSuggestion,
];
