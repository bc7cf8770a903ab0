/*
 * Connects the file channels of the pages to the functions that do the work. Handlers take the
 * project, the window or the asker from the event where a function needs them, and hand the rest
 * of the arguments on. Many of those that change the disk run through a shared wrapper that clears
 * the tree cache and turns failures into readable errors; renames and moves do their own clearing
 * and answer with a result object. The three register functions each cover one group of channels
 * and don't depend on each other.
 */
import { readdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { documentTextChannels, fileChannels, renameChannels } from '@pelmor/contract';
import { leadsOutOf, writeFilesAtomic } from '@pelmor/engine/node';
import type { IpcEvent } from '@pelmor/shell';
import { readWorkingTreeBlob } from '../disk/blobInfo';
import { isNameTaken } from '../disk/pathExists';
import {
  hashFile,
  inheritedConfigOf,
  loadFiles,
  readChunk,
  readDocuments,
  readProjectText,
  readText,
  resolveInheritedChain,
  statFile,
} from '../disk/readFiles';
import { createUniqueDocument, createUniqueFile, createUniqueFolder } from '../disk/uniqueNames';
import { ensurePelmorGitignore } from '../git/gitignore';
import { registerChannels } from '../ipc/registerChannels';
import { reasonOf } from '../log/reasonOf';
import { closeListing, flatList } from '../palette/flatList';
import { scanProjectSetup } from '../project/scanProjectSetup';
import { createEmptyProject, createPlaygroundProject, createSampleProject } from '../project/starterProjects';
import { getUserSettings } from '../settings/userSettings';
import { shell } from '../shell';
import { watchShownFolder } from '../watcher/fileWatchers';
import { askerOf } from '../windows/askAbout';
import { projectOf } from '../windows/projectOf';
import { windowManager } from '../windows/windowManager';
import { dropFile, dropFolder } from './dropFiles';
import { clearFileTreeCache, expandAllFolders, expandFolder, readTree } from './fileTree';
import { movePaths, movePathsForce, renamePath } from './moveFiles';
import { confirmAndTrash, trashItems } from './trashFiles';
import { appendChunk, writeDocument } from './writeDocument';

/** What the tree shows is out of date once the change is made. */
async function changing<Result>(change: Promise<Result>): Promise<Result> {
  // The change is already running when it arrives here; this only waits for it. The cache is
  // cleared after a failure as well, since part of the change may have reached the disk. The page
  // gets the readable reason, and the original error stays attached as the cause.
  try {
    return await change;
  } catch (failure) {
    throw new Error(reasonOf(failure), { cause: failure });
  } finally {
    clearFileTreeCache();
  }
}

export function registerDocumentTextHandlers(): void {
  // Block content is read within the project the caller names, or else within the project of the
  // window that asks.
  registerChannels(documentTextChannels, {
    'pelmor-wrapper:getDocuments': (_event, folder) => readDocuments(folder),
    'pelmor-wrapper:getBlockContent': (event, path, project) =>
      readProjectText(project ?? projectOf(event), path),
    'utils:pathJoin': (_event, ...parts) => join(...parts),
  });
}

export function registerRenameHandlers(): void {
  // Both channels rename in the same way and return the same result; the second also sends the
  // page a message.
  registerChannels(renameChannels, {
    'state:renameFile': (event, path, name) => renamePath(path, name, askerOf(event)),
    'file:duplicate': async (event, path, name) => {
      const renamed = await renamePath(path, name, askerOf(event));
      // Sent only after a success, with the new path and name. A failure is told by the returned
      // result alone.
      if (renamed.success) event.page.send('file:duplicate', renamed.data);
      return renamed;
    },
  });
}

export function registerFileIpc(): void {
  // Rename and move are not wrapped in changing: followMoves clears the tree cache for them, and
  // they return their errors instead of throwing.
  registerChannels(fileChannels, {
    'files:tree': (_event, folder) => readTree(folder),
    'files:expandDir': (event, folder) => {
      // Opening a folder in the tree also starts watching it for this window. The watch is set
      // before the folder is read.
      watchShownFolder(folder, windowManager.idOf(event.window));
      return expandFolder(folder, projectOf(event));
    },
    'files:expandDirAll': (event, folder) => expandAllFolders(folder, projectOf(event)),
    'files:read': (_event, path) => readText(path),
    'files:readInside': async (_event, folders, path) => {
      // One folder that contains the path is enough. The path is refused when it leads out of all
      // of them, and an empty list refuses every path, because every() is true for no elements.
      if (folders.every((folder) => leadsOutOf(folder, path)))
        throw new Error('It lies outside the folders that may be read.');
      const text = await readText(path);
      // readText answers null for a file that isn't there. This channel makes an error of that,
      // while 'files:read' hands the null on to the page.
      if (text === null) throw new Error('There is no such file.');
      return text;
    },
    'files:readChunk': (_event, path, offset, length) => readChunk(path, offset, length),
    'files:readBlob': (event, path, inProject) => {
      const project = inProject && projectOf(event);
      // Only with inProject is the path held against the project. Having no project, or a path
      // that leads out of it, then gives null, the same answer as a failed read below.
      if (inProject && (!project || leadsOutOf(project, path))) return null;
      return readWorkingTreeBlob(dirname(path), path).catch(() => null);
    },
    'files:getFiles': (event, paths, absolute) => loadFiles(paths, projectOf(event), absolute),
    'files:listDir': (_event, folder) => readdir(folder).catch(() => []),
    'files:stat': (_event, path) => statFile(path),
    'files:hash': (_event, path) => hashFile(path),
    'files:getPelmFiles': async (event) => {
      const project = projectOf(event);
      // A window without a project gets an empty list, not an error.
      const documents = project ? await readDocuments(project) : [];
      // The path serves as both id and source, so an entry's id changes when its file moves.
      return documents.map(({ filePath, filename, content }) => ({
        id: filePath,
        type: 'document' as const,
        title: filename,
        source: filePath,
        content,
      }));
    },
    'files:resolveInheritedChain': (_event, path, root) => resolveInheritedChain(path, root),
    'files:getDirectoryExist': (_event, folder, name = 'untitled') => isNameTaken(join(folder, name)),
    'files:getFileExist': (_event, folder, name = 'untitled') => isNameTaken(join(folder, name)),

    'files:flatList': (_event, ...search) => flatList(...search),
    'files:flatListCloseSession': (_event, sessionId) => closeListing(sessionId),

    'files:write': writeDocument,
    'files:writeMany': (_event, files) =>
      changing(writeFilesAtomic(files.map(({ path, text }) => ({ path, data: text })))),
    'files:appendChunk': appendChunk,
    'files:create-pelm': async ({ page }, folder, name) => {
      // If the creation throws, the page is not told of a change. When the message goes out,
      // changing has already cleared the cache, so a tree read in reply includes the new document.
      const created = await changing(createUniqueDocument(folder, name));
      page.send('files:tree:changed');
      return created;
    },
    'files:create': (_event, folder, name) => changing(createUniqueFile(folder, name)),
    'files:createDirectory': async (_event, parent, name = 'untitled') =>
      (await changing(createUniqueFolder(parent, name))).name,
    'files:createInheritedConfig': (event, folder) => changing(createInheritedConfig(event, folder)),
    'files:drop': (event, folder, name, bytes) => changing(dropFile(askerOf(event), folder, name, bytes)),
    'files:dropFolder': (event, folder, source) => changing(dropFolder(askerOf(event), folder, source)),

    'files:create-new-project': async (_event, name = 'untitled') =>
      (await createEmptyProject(getUserSettings().projects.default_directory, name)).projectPath,
    'files:bootstrap-project': (_event, parent, useSample, name = '') => {
      // The sample needs no name, so this comes before the check for one.
      if (useSample) return createSampleProject(parent);
      // A name of spaces alone counts as missing. Otherwise it is used without the spaces around
      // it: " demo " gives demo.
      if (!name.trim()) throw new Error('Project name is required when sample project is disabled.');
      return createEmptyProject(parent, name.trim());
    },
    'files:scan-project-setup': (_event, folder) => scanProjectSetup(folder),
    'files:create-playground': (_event, parent) => createPlaygroundProject(parent),

    'files:delete': async (event, path) => {
      // What confirmAndTrash returns is dropped, so this channel answers with nothing once it is
      // done.
      await changing(confirmAndTrash(askerOf(event), { path, type: 'file' }));
    },
    'files:deleteDirectory': (event, path) =>
      changing(confirmAndTrash(askerOf(event), { path, type: 'folder' })),
    'files:bulkDelete': (event, targets) => changing(trashItems(askerOf(event), targets)),
    'files:rename': (event, path, name) => renamePath(path, name, askerOf(event)),
    'files:move': (event, paths, folder) => movePaths(paths, folder, askerOf(event)),
    'files:moveForce': (event, conflicts) => movePathsForce(conflicts, askerOf(event)),

    'dialog:openFile': ({ window }, { properties = ['openFile'], ...options }) =>
      shell.dialogs.open(window, {
        ...options,
        kind: properties.includes('openDirectory') ? 'folder' : 'file',
        multiple: properties.includes('multiSelections'),
        createFolders: properties.includes('createDirectory'),
      }),
    'dialog:showMessageBox': ({ window }, options) =>
      shell.dialogs.message(window, {
        ...options,
        buttons: options.buttons?.length ? options.buttons : ['OK'],
      }),
  });
}

/** With an empty line behind it, for the first block. */
const INHERITED_NOTE = `The blocks of this document are added to each request in this folder and below. Unless the project's .gitignore shares it, git ignores the file, since it may hold passwords: colleagues then need their own copy, or their requests go out without these blocks.

\`\`\`pelm
---
type: paragraph
---
\`\`\`
`;

/**
 * Creates the folder's document of inherited blocks unless there is one. Either way the caller
 * gets its path, and created tells whether it is new, so asking twice gives true and then false.
 */
async function createInheritedConfig(
  event: IpcEvent,
  folder: string,
): Promise<{ path: string; created: boolean }> {
  const path = inheritedConfigOf(folder);
  // The flag wx makes checking and creating one step: the write fails if the file exists, so
  // blocks someone has already written are not replaced by the note.
  const created = await writeFile(path, INHERITED_NOTE, { flag: 'wx' }).then(
    () => true,
    (failure: NodeJS.ErrnoException) => {
      // An existing file is an expected outcome here. Other failures, such as a missing folder or
      // no permission, go on to the caller.
      if (failure.code === 'EEXIST') return false;
      throw failure;
    },
  );
  const project = projectOf(event);
  // This runs for an existing file too. Its failure is ignored, since the document is already in
  // place and the caller needs its path.
  if (project) await ensurePelmorGitignore(project).catch(() => {});
  return { path, created };
}
