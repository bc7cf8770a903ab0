/*
 * Turns a sent section into a history entry made of document text, and an entry back into text for
 * an export. On capture the section's blocks pass through `hideInheritedSecrets` and
 * `requestBlocksOf` before the caller's `WriteDocument` makes text of them, and summaries of
 * request and response are stored beside it. On export `documentOf` prefers the text kept at
 * capture and otherwise rebuilds blocks from a curl command.
 */
import type { BlockNode, HistoryCapture, HistoryEntry } from '@pelmor/contract';
import { isRecord, type PipelineHookContexts, textAttribute } from '@pelmor/engine';
import type { RecordedProtocol, SectionView } from '@pelmor/sdk/ui';
import { parentFolder } from '../../helpers/paths';
import { cachedProject } from '../../project/useAppState';
import { buildCurlForEntry } from '../entries/entryBuilders';
import { localStamp } from '../entries/formatting';
import { metaOf, summariesOf } from '../entries/summariesOf';
import { hideInheritedSecrets } from './hideInheritedSecrets';
import { requestBlocksOf } from './requestBlocksOf';
import { summarizeRequest, summarizeResponse } from './summarize';

type WriteDocument = (blocks: BlockNode[]) => string;

/**
 * Keeps the request as the text of its blocks: no summary holds scripts, options or an OAuth 2 client. With inherited
 * secrets there are two texts, and only Replay takes the one that spells them out.
 */
export function captureBlocks(
  { editor, requestState, responseState }: PipelineHookContexts['post-processing'],
  { summarize }: RecordedProtocol,
  writeDocument: WriteDocument,
): HistoryCapture {
  const section = editor.getJSON().content as BlockNode[];
  const blocks = requestBlocksOf(section);
  const { __filePath: document, __scope: scope } = editor as SectionView;
  const shared = section.flatMap((block) => {
    const hidden = hideInheritedSecrets(block, document);
    // An export inherits again what the project's folder hands down.
    const isInherited = parentFolder(textAttribute(block, 'importedFrom')) === scope.projectFolder;
    // An unchanged block comes back as the same object, so another identity means that a secret
    // was replaced in it.
    return hidden !== block && isInherited ? [] : hidden;
  });
  // Positions agree until a block is dropped; there the following block, or `undefined` at the
  // end, stands in its place, so one hidden secret is enough to make this false.
  const isShared = section.every((block, index) => block === shared[index]);
  // Spread last, the protocol's own summary wins over the common one field by field.
  const request = { ...summarizeRequest(requestState), ...summarize?.(requestState) };
  if (blocks.some((block) => block.type === 'pre_request_block' && textAttribute(block, 'body').trim()))
    request.notInCurl = [...(request.notInCurl ?? []), 'the pre-request script'];
  const response = summarizeResponse(responseState);
  return {
    meta: metaOf(request, response),
    request,
    response,
    requestState: isShared
      ? { document: writeDocument(blocks) }
      : { document: writeDocument(requestBlocksOf(shared)), withSecrets: writeDocument(blocks) },
  };
}

function documentOf(
  entry: HistoryEntry,
  { blocksOfCurl }: RecordedProtocol,
  writeDocument: WriteDocument,
): string | undefined {
  const { requestState } = entry;
  // Takes the text without inherited secrets; `withSecrets` isn't read here.
  if (isRecord(requestState) && typeof requestState.document === 'string') return requestState.document;
  // Without a URL or a `blocksOfCurl` nothing can be rebuilt, and `writeEntry` then gives an empty
  // string.
  const blocks = summariesOf(entry).request.url && blocksOfCurl?.(buildCurlForEntry(entry, cachedProject()));
  return blocks ? writeDocument(blocks) : undefined;
}

/** The request, and of the response only its status: exports are committed. */
export function writeEntry(
  entry: HistoryEntry,
  protocol: RecordedProtocol,
  writeDocument: WriteDocument,
): string {
  const document = documentOf(entry, protocol, writeDocument);
  if (!document) return '';
  const { day, time } = localStamp(entry.timestamp, '-', ':');
  const { statusCode } = summariesOf(entry).meta;
  return `${document.trimEnd()}\n\nSent on ${day} at ${time}, ${statusCode ? `status ${statusCode}` : 'no status'}.\n`;
}
