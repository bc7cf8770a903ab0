import type { BlockNode } from '@pelmor/contract';
import { parseMarkdown, writeBlock } from '@pelmor/document';
import { isSlowToDraw } from '@pelmor/engine';
import { closeHistory } from '@tiptap/pm/history';
import type { Node, Schema, Slice } from '@tiptap/pm/model';
import type { EditorView } from '@tiptap/pm/view';
import { pasteLogger } from '../../../log/Logger';
import { isInSourceParagraph } from '../nodes/sourceText';
import { buildNode } from '../schema/buildDocument';
import { findAncestor, isCell, isOwned } from '../selection/findAncestor';
import { leaveSelectedBlock } from '../typing/typeBelowSelectedBlock';
import { readCopiedSlice } from './copiedSlice';
import {
  buildEach,
  insertAtSelection,
  insertSection,
  pasteBlock,
  replaceSelection,
  replaceWithBlocks,
} from './insertBlocks';
import {
  extractPelmorBlocks,
  hasSemanticHtml,
  isCodeEditorHtml,
  isCodeOfPage,
  isCodeOrOutput,
  isDocument,
  isHtml,
  isValidMarkdown,
} from './pastedTexts';
import { pasteOrchestrator } from './pasteOrchestrator';

const holdsSlowLine = (text: string): boolean => text.split('\n').some(isSlowToDraw);

function insertText(view: EditorView, text: string): boolean {
  leaveSelectedBlock(view);
  const { schema, tr } = view.state;
  // In prose, it would hold up the window at each key. A code editor draws it in parts.
  if (holdsSlowLine(text))
    return replaceWithBlocks(view, [schema.node('codeBlock', { language: 'plaintext', body: text })]);
  // A word takes the emphasis around it. Code below a bold line must not.
  const inheritsMarks = !text.includes('\n');
  if (text) view.dispatch(tr.replaceSelectionWith(schema.text(text), inheritsMarks).scrollIntoView());
  return true;
}

/** For what the block menu copies. Text that only looks like it is pasted as text. */
function pasteOwnFormat(view: EditorView, format: string, json: string): boolean {
  const { schema } = view.state;
  try {
    const value = JSON.parse(json);
    // A link names the type of its block, which is none of its attributes.
    if (format === 'linkblock') for (const link of [value].flat()) delete link?.attrs?.type;
    if (format !== 'block' && Array.isArray(value)) return insertSection(view, buildEach(value, schema));
    return format !== 'sectionblock' && pasteBlock(view, buildNode(value, schema));
  } catch (failure) {
    pasteLogger.warn(`Error parsing ${format}:// paste:`, failure);
    return false;
  }
}

function pasteSlice(view: EditorView, slice: Slice): boolean {
  const { content, openStart, openEnd } = slice;
  if (openStart + openEnd > 0 || !content.firstChild?.isBlock) return replaceSelection(view, slice);
  return content.childCount === 1
    ? pasteBlock(view, content.firstChild)
    : replaceWithBlocks(view, content.content);
}

/** A block that the schema rejects comes as code, and takes nothing else with it. */
function buildPasted(block: BlockNode, schema: Schema): Node {
  try {
    return buildNode(block, schema);
  } catch (failure) {
    pasteLogger.error('Error parsing markdown:', failure);
    return schema.node('codeBlock', { language: 'markdown', body: writeBlock(block, schema).trimEnd() });
  }
}

function pasteMarkdown(view: EditorView, text: string): boolean {
  const { schema } = view.state;
  const blocks = parseMarkdown(text, schema).content.map((block) => buildPasted(block, schema));
  return replaceWithBlocks(view, blocks);
}

/** An address is pasted whole. */
function replaceAddress(view: EditorView, text: string): boolean {
  const url = findAncestor(view.state.selection.$from, ({ type }) => type.name === 'url');
  if (url) view.dispatch(view.state.tr.insertText(text, url.start, url.end));
  return Boolean(url);
}

/** Decides what a paste becomes; false leaves it to the editor, which takes HTML or text. */
export function handlePaste(view: EditorView, clipboard: DataTransfer): boolean {
  const { selection, schema } = view.state;
  const text = clipboard.getData('text/plain').replace(/\r\n?/g, '\n');
  const html = clipboard.getData('text/html');
  const copied = readCopiedSlice(clipboard, schema);
  if (!text && !copied) return html !== '' && leaveSelectedBlock(view);
  // Undo takes back the paste, and not what was typed just before it.
  view.dispatch(closeHistory(view.state.tr));

  if (isInSourceParagraph(selection.$from)) return insertText(view, text);
  const [prefix, format] = /^(block|linkblock|sectionblock):\/\//.exec(text) ?? [];
  if (prefix && format)
    return pasteOwnFormat(view, format, text.slice(prefix.length)) || insertText(view, text);
  if (findAncestor(selection.$from, isCell)) return insertText(view, text);
  const holdsBlocks = copied?.content.content.some((node) => node.isBlock && !node.isTextblock);
  const owned = findAncestor(selection.$from, isOwned)?.node;
  // Part of a block is text, a whole one goes below this block.
  if (owned && !(holdsBlocks && copied?.openStart === 0)) {
    const owner = pasteOrchestrator.ownerOf(owned.type.name);
    if (!owner?.handlePasteInside) return insertText(view, text);
    if (text && owner.handlePasteInside(text, html, owned, view)) return true;
  }

  // The text of copied blocks may look like a command or like JSON, but the blocks are meant.
  if (copied && holdsBlocks) return pasteSlice(view, copied);
  const blocks = buildEach(extractPelmorBlocks(text), schema, (block) =>
    pasteOrchestrator.processBlock(block),
  );
  // An array of texts and pictures is the JSON of some API.
  if (blocks.some(({ isBlock }) => isBlock) && insertAtSelection(view, blocks)) return true;
  if (pasteOrchestrator.handlePatternText(view, text, html || undefined)) return true;
  if (copied) return replaceAddress(view, text) || pasteSlice(view, copied);
  if (isDocument(text)) return pasteMarkdown(view, text);
  if (holdsSlowLine(text)) return insertText(view, text);
  // Comments and names in a program may look like markdown.
  if (isCodeEditorHtml(html)) return insertText(view, text);
  if (!isCodeOfPage(html) && isValidMarkdown(text)) return pasteMarkdown(view, text);
  if (isHtml(html) && !hasSemanticHtml(html)) return insertText(view, text);
  if (replaceAddress(view, text)) return true;
  return !html && isCodeOrOutput(text) ? insertText(view, text) : leaveSelectedBlock(view);
}
