import { mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { DraftOrigin, PanelTab } from '@pelmor/contract';
import { queueForFile, readFileBytes, writeFileAtomic } from '@pelmor/engine/node';
import { shell } from '../shell';

// What was typed and not saved has a copy here, by the id of its tab, which outlives the page. An untitled tab's copy
// is its text, a file's the text with its origin. Each task waits for the earlier ones: an old text written after its
// draft has ended would come back as unsaved work.

const ENDING = '.json';
export const autosaveFolder = (): string => join(shell.app.paths.userData, 'autosave');

/** Ids come from pages and become file names, so only plain ones pass. */
function fileOf(tabId: string): string {
  if (!/^[\w-]+$/.test(tabId)) throw new Error(`"${tabId}" is no id of a tab.`);
  return join(autosaveFolder(), tabId + ENDING);
}

export type KeptDraft = DraftOrigin & { text: string };
type DraftTab = Pick<PanelTab, 'id' | 'source'>;

export async function writeAutosave({ id, source }: DraftTab, draft: KeptDraft): Promise<void> {
  const file = fileOf(id);
  await queueForFile(file, async () => {
    await mkdir(autosaveFolder(), { recursive: true, mode: 0o700 });
    await writeFileAtomic(file, source ? JSON.stringify(draft) : draft.text, { mode: 0o600 });
  });
}

/** Null also for a copy that can't be read: then the tab shows its file. */
export async function readAutosave({ id, source }: DraftTab): Promise<KeptDraft | null> {
  try {
    const file = fileOf(id);
    const text = String(await queueForFile(file, () => readFileBytes(file)));
    return source ? parseFileDraft(text) : { text };
  } catch {
    return null;
  }
}

function parseFileDraft(copy: string): KeptDraft | null {
  const { text, loadedHash, cursor } = JSON.parse(copy);
  if (typeof text !== 'string') return null;
  return {
    text,
    ...(typeof loadedHash === 'string' && { loadedHash }),
    ...(typeof cursor === 'number' && { cursor }),
  };
}

export async function deleteAutosave(tabId: string): Promise<void> {
  try {
    const file = fileOf(tabId);
    await queueForFile(file, () => rm(file, { force: true }));
  } catch {
    // Without a copy there is nothing to do, and no tab stays open for one.
  }
}

export async function listAutosaveIds(): Promise<string[]> {
  const names = await readdir(autosaveFolder()).catch(() => []);
  return names.filter((name) => name.endsWith(ENDING)).map((name) => name.slice(0, -ENDING.length));
}
