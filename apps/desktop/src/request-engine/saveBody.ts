import { join } from 'node:path';
import { writeFileAtomic } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { shell } from '../shell';
import { projectOf } from '../windows/projectOf';

/** Writes a response's body where the user chooses; null when they choose nothing. */
export async function saveBody(event: IpcEvent, name: string, bytes: Uint8Array): Promise<string | null> {
  const folder = projectOf(event) ?? shell.app.paths.home;
  const path = await shell.dialogs.save(event.window, {
    title: 'Save Response',
    defaultPath: join(folder, plainName(name)),
  });
  if (path) await writeFileAtomic(path, bytes);
  return path;
}

/** The server proposes the name: it must lead to no other folder, and to no hidden file such as `.bashrc`. */
const plainName = (name: string): string =>
  name
    .replace(/^.*[\\/]/s, '')
    .replace(/[\p{C}<>:"|?*]/gu, '_')
    .replace(/^[.\s]+/, '')
    .slice(-120) || 'response';
