import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import type { ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { openDocumentTab } from '../tabs/openDocumentTab';

/** Has the user choose a file and shows it in this window. */
export async function openFileInWindow(window: ShellWindow): Promise<void> {
  const [path] = await shell.dialogs.open(window, { kind: 'file' });
  if (!path) return;
  await openDocumentTab(window, {
    id: randomUUID(),
    type: 'document',
    title: basename(path),
    source: path,
    directory: null,
  });
}
