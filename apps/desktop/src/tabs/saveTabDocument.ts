import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { BlockOwner, DocumentJson, ExtensionRecord, PanelTab, WindowAppState } from '@pelmor/contract';
import type { ShellWindow } from '@pelmor/shell';
import { writeText } from '../disk/writeText';
import { messageOf } from '../log/appLogger';
import { shell } from '../shell';

/** Drafts of documents are kept as the editor holds them. */
function parseEditorDocument(text: string): DocumentJson | null {
  if (!text.startsWith('{')) return null;
  try {
    const parsed = JSON.parse(text);
    return parsed?.type === 'doc' && Array.isArray(parsed.content) ? parsed : null;
  } catch {
    return null;
  }
}

export function isBlankDraft(text: string): boolean {
  const document = parseEditorDocument(text);
  if (!document) return text.trim() === '';
  return document.content.every(({ type, content }) => type === 'paragraph' && !content?.length);
}

async function toFileText(
  text: string,
  { source }: PanelTab,
  extensions: ExtensionRecord[],
): Promise<string> {
  const document = parseEditorDocument(text);
  if (!document) return text;
  const { documentJsonToMarkdown } = await import('@pelmor/document');
  const owners = new Map(
    extensions.flatMap(({ id, name, version, capabilities }) =>
      (capabilities?.blocks?.owns ?? []).map((type): [string, BlockOwner] => [
        type,
        { pluginId: id, pluginName: name, pluginVersion: version },
      ]),
    ),
  );
  // The user's own lines in the front matter, and the time of the first save, are only in the file.
  const savedText = source ? await readFile(source, 'utf8').catch(() => undefined) : undefined;
  return documentJsonToMarkdown(document, undefined, { version: shell.app.version, owners, savedText });
}

export interface UnsavedText {
  text: string;
  /** Of the file's text that the change was made to; see `writeText`. */
  loadedHash?: string;
}

/** Writes a tab's text to its file; an untitled one gets the file that the user chooses. False when it isn't saved. */
export async function saveTabDocument(
  { extensions }: WindowAppState,
  tab: PanelTab,
  { text, loadedHash }: UnsavedText,
  parent: ShellWindow | null,
): Promise<boolean> {
  const path = tab.source ?? (await chooseFile(tab, parent));
  if (!path) return false;
  try {
    await writeText(path, await toFileText(text, tab, extensions), loadedHash);
  } catch (failure) {
    parent?.page.send('toast:error', {
      title: `${tab.title} could not be saved`,
      description: messageOf(failure),
    });
    return false;
  }
  if (!tab.source) Object.assign(tab, { source: path, title: basename(path) });
  return true;
}

const chooseFile = ({ directory, title }: PanelTab, parent: ShellWindow | null): Promise<string | null> =>
  shell.dialogs.save(parent, {
    title: 'Save Document',
    defaultPath: join(directory || shell.app.paths.home, title),
  });
