import { type Dirent, readdirSync, statSync } from 'node:fs';
import { basename, join, relative, resolve, sep } from 'node:path';
import { INHERITED_DOCUMENT } from '@pelmor/engine/node';

/** The documents at a path: the file itself, or all below the folder. Links inside a folder aren't followed. */
export function collectPelmFiles(path: string): string[] {
  const absolute = resolve(path);
  const found = statSync(absolute, { throwIfNoEntry: false });
  if (found?.isDirectory()) return listFolder(absolute);
  return found?.isFile() && isDocument(absolute) ? [absolute] : [];
}

/**
 * The documents of one argument, or nothing when it names a place that isn't there or a pattern that matches none: its
 * documents may have moved. A folder without any may come from a pattern that the shell has expanded.
 */
export async function collectDocuments(argument: string): Promise<string[] | undefined> {
  if (!argument.includes('*')) {
    return statSync(argument, { throwIfNoEntry: false }) && collectPelmFiles(argument);
  }
  const names = argument.split(sep).join('/').split('/');
  const first = names.findIndex((name) => name.includes('*'));
  const folder = resolve(names.slice(0, first).join('/') || (argument.startsWith('/') ? '/' : '.'));
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return undefined;

  const { default: picomatch } = await import('picomatch');
  const pattern = names.slice(first).join('/');
  const matches = picomatch(pattern, { dot: true });
  const files = pattern.includes('/') || pattern.includes('**') ? listFolder(folder) : listDocuments(folder);
  const found = files.filter((file) => matches(relative(folder, file).split(sep).join('/')));
  return found.length > 0 ? found : undefined;
}

/** Those of a whole project, without folders that hold many files but nobody's documents, or that can't be read. */
export function collectProjectDocuments(root: string): string[] {
  return listFolder(root, (folder) => {
    try {
      return readEntries(folder).filter(({ name }) => name !== 'node_modules' && name !== '.git');
    } catch {
      return [];
    }
  });
}

const readEntries = (folder: string): Dirent[] => readdirSync(folder, { withFileTypes: true });

function listFolder(folder: string, read = readEntries): string[] {
  return read(folder).flatMap((entry) => {
    const path = join(folder, entry.name);
    return entry.isDirectory() ? listFolder(path, read) : isDocumentEntry(entry) ? [path] : [];
  });
}

function listDocuments(folder: string): string[] {
  return readEntries(folder)
    .filter(isDocumentEntry)
    .map((entry) => join(folder, entry.name));
}

function isDocumentEntry(entry: Dirent): boolean {
  return entry.isFile() && isDocument(entry.name);
}

function isDocument(path: string): boolean {
  return path.endsWith('.pelm') && basename(path) !== INHERITED_DOCUMENT;
}
