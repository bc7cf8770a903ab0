import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { writeFileAtomic } from '@pelmor/engine/node';
import { shell } from '../shell';

const ENDING = '.json';
const folder = () => join(shell.app.paths.userData, 'autosave');

/** The text of an untitled tab. Ids come from pages and become file names, so only plain ones pass. */
function fileOf(tabId: string): string {
  if (!/^[\w-]+$/.test(tabId)) throw new Error(`"${tabId}" is no id of a tab.`);
  return join(folder(), tabId + ENDING);
}

export async function writeAutosave(tabId: string, text: string): Promise<void> {
  const file = fileOf(tabId);
  await mkdir(folder(), { recursive: true });
  await writeFileAtomic(file, text);
}

export async function readAutosave(tabId: string): Promise<string | null> {
  try {
    return await readFile(fileOf(tabId), 'utf8');
  } catch {
    return null;
  }
}

export async function deleteAutosave(tabId: string): Promise<void> {
  await rm(fileOf(tabId), { force: true }).catch(() => {});
}

export async function listAutosaveIds(): Promise<string[]> {
  const names = await readdir(folder()).catch(() => []);
  return names.filter((name) => name.endsWith(ENDING)).map((name) => name.slice(0, -ENDING.length));
}
