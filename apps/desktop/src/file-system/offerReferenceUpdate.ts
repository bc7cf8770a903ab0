/*
 * Finds the documents of a project that refer to moved files and rewrites them if the user agrees.
 * A first pass only counts, so that the question can give numbers; after a yes, unsaved edits are
 * saved and each document is read anew and written. Both passes use the same map from old to new
 * paths, relative to the project. What could not be saved or written is thrown to the caller.
 */
import { readdir } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';
import type { PathMapping } from '@pelmor/contract';
import { leadsOutOf, readForChange, writeFileAtomic } from '@pelmor/engine/node';
import { readText } from '../disk/readFiles';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { type Asker, askAbout } from '../windows/askAbout';
import { saveUnsavedForPaths } from '../windows/unsavedTabs';
import { type ReferenceMap, rewriteDocumentReferences } from './rewriteReferences';

/** Folders that hold nobody's documents, but very many files. */
const NEVER_SEARCHED = new Set(['node_modules', '.git']);

/** Nobody's links are in a folder that can't be read, such as the data of a database that runs beside the project. */
async function documentsBelow(project: string, folder = project): Promise<string[]> {
  // Linked folders are not entered, because a link's entry doesn't count as a directory. A linked
  // .pelm file is taken only if it stays within the project.
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const found = await Promise.all(
    entries.map((entry) => {
      const path = join(folder, entry.name);
      if (entry.isDirectory()) return NEVER_SEARCHED.has(entry.name) ? [] : documentsBelow(project, path);
      if (!entry.name.endsWith('.pelm')) return [];
      return entry.isSymbolicLink() && leadsOutOf(project, path) ? [] : [path];
    }),
  );
  return found.flat();
}

/**
 * Limits how many documents are open at a time. Forty documents are read in groups of 16, 16 and
 * 8, each group waiting for the one before it.
 */
const READ_AT_ONCE = 16;

async function findReferring(documents: string[], moved: ReferenceMap): Promise<Map<string, number>> {
  const referring = new Map<string, number>();
  for (let start = 0; start < documents.length; start += READ_AT_ONCE) {
    const read = documents.slice(start, start + READ_AT_ONCE).map(async (path) => {
      // One that is gone by now, or a link that leads nowhere, refers to nothing.
      const text = await readText(path).catch(() => null);
      // Only the count is used in this pass; the rewritten text is dropped.
      const { count } = rewriteDocumentReferences(text ?? '', moved);
      if (count > 0) referring.set(path, count);
    });
    await Promise.all(read);
  }
  return referring;
}

/**
 * Forward slashes give the same key on Windows as elsewhere: docs\a.pelm becomes docs/a.pelm.
 */
const projectRelative = (project: string, path: string) => relative(project, path).replaceAll('\\', '/');

/** Asks whether documents that point at moved files should follow them, and lets them. */
export async function offerReferenceUpdate(mappings: PathMapping[], asker: Asker): Promise<void> {
  const { project } = asker;
  if (!project || mappings.length === 0) return;
  const moved: ReferenceMap = new Map(
    mappings.map(({ oldPath, newPath }) => [
      projectRelative(project, oldPath),
      projectRelative(project, newPath),
    ]),
  );
  const found = await findReferring(await documentsBelow(project), moved);
  // With nothing found there is no question. The sum below also needs this, since reduce without a
  // start value throws on an empty list.
  if (found.size === 0) return;
  const referring = [...found.keys()];
  const count = [...found.values()].reduce((sum, of) => sum + of);

  const choice = await askAbout(asker, {
    type: 'question',
    buttons: ['Keep current references', 'Update references'],
    defaultId: 1,
    cancelId: 0,
    title: 'Update References?',
    message: 'A file was moved or renamed.',
    detail: `References in other file(s) still point to the old path. Found ${count} reference(s) in ${referring.length} file(s). Update them to the new location?`,
  });
  // The answer is the button's index, and 1 is "Update references". Cancelling gives 0 and leaves
  // the documents alone.
  if (choice !== 1) return;

  // What is typed but not saved would bring the old paths back.
  const { cancelled, failed } = await saveUnsavedForPaths(referring);
  // The names may be missing when the saving was cancelled, hence the general wording as a
  // fallback. Nothing has been rewritten at this point.
  if (cancelled || failed.length > 0) {
    throw new Error(`References were not updated: ${failed.join(', ') || 'a document'} could not be saved.`);
  }
  await rewriteAll(referring, moved);
}

/**
 * One document that fails doesn't stop the others; its name is collected for the error at the end.
 */
async function rewriteAll(documents: string[], moved: ReferenceMap): Promise<void> {
  const written: string[] = [];
  const failed: string[] = [];
  for (const path of documents) {
    try {
      // The text is read again because the save just before may have changed it. A document
      // without references by now is not written.
      const { updatedSource, count } = rewriteDocumentReferences((await readForChange(path)) ?? '', moved);
      if (count === 0) continue;
      await writeFileAtomic(path, updatedSource);
      written.push(path);
    } catch {
      failed.push(basename(path));
    }
  }
  // Sent before the throw, so that the documents that were rewritten are announced even when
  // others failed.
  if (written.length > 0) windowEventBroadcaster.emitEvent('files:referencesUpdated', written);
  if (failed.length > 0) throw new Error(`References in ${failed.join(', ')} could not be updated.`);
}
