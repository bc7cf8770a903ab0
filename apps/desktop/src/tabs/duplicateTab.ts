/*
 * Duplicates a tab under a new id. If the tab has a file, the file is copied beside the original
 * and the new tab points to the copy; otherwise the draft, if any, is copied under the new id.
 */
import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { CreatedEntry, PanelLayout, PanelTab } from '@pelmor/contract';
import { requireRegularFile } from '@pelmor/engine/node';
import { readAutosave, writeAutosave } from '../windows/autosave';
import { addTabToPanel } from '../windows/layout';

/**
 * Never ends. `notes.pelm` gives `notes-copy.pelm`, then `notes-copy-2.pelm`; only the last dot
 * counts, so `a.tar.gz` gives `a.tar-copy.gz`.
 */
function* copyNames(title: string): Generator<string> {
  const dot = title.lastIndexOf('.');
  const [base, extension] = dot < 0 ? [title, ''] : [title.slice(0, dot), title.slice(dot)];
  yield `${base}-copy${extension}`;
  for (let number = 2; ; number += 1) yield `${base}-copy-${number}${extension}`;
}

async function copyBeside(source: string): Promise<CreatedEntry> {
  await requireRegularFile(source);
  for (const name of copyNames(basename(source))) {
    const path = join(dirname(source), name);
    try {
      // The flag makes the copy fail when the name is taken, so finding a free name and claiming
      // it are one step and no existing file is overwritten.
      await copyFile(source, path, constants.COPYFILE_EXCL);
      return { path, name };
    } catch (failure) {
      // Only a taken name leads to the next one; any other failure would repeat without end.
      if ((failure as NodeJS.ErrnoException).code !== 'EEXIST') throw failure;
    }
  }
  throw new Error(`No free name for a copy of ${source}`);
}

/** Adds a copy of a tab and of its file, or of its draft. */
export async function duplicateTab(
  layout: PanelLayout,
  panelId: string,
  tab: PanelTab,
): Promise<{ tabId: string; copy: CreatedEntry | null }> {
  const tabId = randomUUID();
  const copy = tab.source ? await copyBeside(tab.source) : null;
  const draft = copy ? null : await readAutosave(tab);
  // Written before the tab is added, so the text is there once the tab shows.
  if (draft) await writeAutosave({ id: tabId, source: null }, draft);
  const title = copy?.name ?? copyNames(tab.title).next().value;
  const added = addTabToPanel(layout, panelId, {
    ...structuredClone(tab),
    id: tabId,
    title,
    source: copy?.path ?? null,
    // As a preview it would take the place of the tab that it copies.
    pending: false,
  });
  if (!added) throw new Error(`Failed to duplicate tab in panel ${panelId}`);
  return { tabId, copy };
}
