/*
 * Turns a tab into what the page needs to show it. Simple types get their own fields back, the
 * extension types must name their extension in `meta`, and a document with a source is read from
 * disk after checks that go from cheap to costly: kind of file, name, first bytes, size. Trouble
 * with reading a document's file ends up as `problem` in the result, whereas missing `meta` or an
 * unhandled type makes the call reject.
 */
import { isUtf8 } from 'node:buffer';
import { open, stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import type { ExtensionRecord, FileContent, PanelTab, TabContent } from '@pelmor/contract';
import { hasSlowLine, isBinaryExtension } from '@pelmor/engine';
import { readFileBytes } from '@pelmor/engine/node';
import { decodeText, utf16Of } from '../disk/decodeText';
import { BLOB_SNIFF_BYTES, containsNulByte } from '../disk/fileKind';
import { messageOf } from '../log/appLogger';
import { readAutosave } from '../windows/autosave';

/**
 * A file of exactly 524,288 bytes is still read whole; one byte more and it is streamed.
 */
const MOST_BYTES = 512 * 1024;

/** Set by the plugin manager, which also knows the plugins that only the registry lists. */
export const extensionLookup = { find: (_id: string): ExtensionRecord | undefined => undefined };

/** What a tab shows. An unreadable document is no failure: it has no content. */
export async function getTabContent(tab: PanelTab): Promise<TabContent> {
  const { id: tabId, type, title, source, meta } = tab;
  switch (type) {
    case 'welcome':
    case 'changelog':
    case 'guide':
    case 'projectSetup':
    case 'logs':
    case 'environmentEditor':
      return { type, tabId, title };
    case 'terminal':
      return { type, tabId, title, source };
    case 'settings':
      return { type, tabId, title, content: 'settings' };
    case 'diff':
    case 'conflict':
      return { type, tabId, title, source, meta };
    case 'document': {
      if (source) return { type, tabId, title, source, ...(await readDocument(source)) };
      // With no file behind the tab, the autosaved copy is the text. A copy with empty text counts
      // like none: `isAutosaved` is false for both.
      const content = (await readAutosave(tab))?.text ?? '';
      return { type, tabId, title, content, isAutosaved: content !== '' };
    }
    case 'extensionDetails': {
      const extensionId = meta?.extensionId;
      if (!extensionId) throw new Error('Missing extensionId in tab meta for extensionDetails tab');
      const extensionData = extensionLookup.find(extensionId);
      if (!extensionData) throw new Error(`Extension with id ${extensionId} not found`);
      return { type, tabId, title, content: extensionData.readme ?? '', extensionData, extensionId };
    }
    case 'custom': {
      const { extensionId, customTabKey } = meta ?? {};
      if (!extensionId) throw new Error('Missing extensionId in tab meta for extension tab');
      const content = 'Interactive extension content placeholder';
      return { type, tabId, title, content, extensionId, customTabKey };
    }
    default:
      throw new Error('unsupported tab type');
  }
}

type Loaded = Omit<FileContent, 'type' | 'tabId' | 'title' | 'source'>;

/**
 * `notUtf8` is there only when it is true, so a UTF-8 file yields `content` alone.
 */
function decode(bytes: Buffer): Loaded & { content: string } {
  const content = decodeText(bytes);
  return isUtf8(bytes) ? { content } : { content, notUtf8: true };
}

/**
 * Keyed by the `code` of a Node file error; other codes fall back to the error's own message.
 */
const REASONS: Record<string, string> = {
  ENOENT: 'It was moved or deleted.',
  EACCES: 'You may not read it.',
  ELOOP: 'It is a link that leads in a circle.',
};

async function readDocument(path: string): Promise<Loaded> {
  const extension = extname(path).toLowerCase();
  try {
    const found = await stat(path);
    if (found.isDirectory()) return { content: null, problem: 'It is a folder.' };
    // Opening a pipe waits for somebody to write to it, and all other files would wait with it.
    if (!found.isFile()) return { content: null, problem: 'It is a device, not a file that can be edited.' };
    // The block editor needs a document whole.
    if (extension === '.pelm') return decode(await readFileBytes(path));
    // Only a name with a dot is judged by its extension; one like `app` goes straight on to the
    // look at its bytes.
    if (basename(path).includes('.') && isBinaryExtension(path)) return { content: null, unsupported: true };
    if (await isBinary(path)) return { content: null, unsupported: true };
    const streamable = { content: null, streamable: true, fullSize: found.size } as const;
    if (found.size > MOST_BYTES) return streamable;
    const loaded = decode(await readFileBytes(path));
    // A small file can be streamed too, when one of its lines is slow to show.
    return hasSlowLine(loaded.content) ? streamable : loaded;
  } catch (failure) {
    const { code = '' } = failure as NodeJS.ErrnoException;
    return { content: null, problem: REASONS[code] ?? messageOf(failure) };
  }
}

async function isBinary(path: string): Promise<boolean> {
  const handle = await open(path);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(BLOB_SNIFF_BYTES), 0, BLOB_SNIFF_BYTES, 0);
    // The buffer starts out zeroed, so without this cut a file shorter than it would seem to
    // contain NUL bytes and pass for binary.
    const start = buffer.subarray(0, bytesRead);
    // UTF-16 stores ASCII characters with a zero byte each, so NUL alone would make such text
    // binary.
    return utf16Of(start) === null && containsNulByte(start);
  } finally {
    await handle.close();
  }
}
