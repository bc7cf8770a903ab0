import { readdir } from 'node:fs/promises';
import { isAbsolute, join, relative } from 'node:path';
import type { SearchFilesRequest } from '@pelmor/contract';
import { leadsOutOf } from '@pelmor/engine/node';
import picomatch from 'picomatch';

const SEARCH_EXCLUDED_EXTENSIONS =
  'png,jpg,jpeg,gif,webp,avif,svg,bmp,ico,tif,tiff,heic,heif,zip,rar,7z,tar,gz,bz2,xz,tgz,tbz2,txz,exe,msi,dll,bin,iso,img,dmg,so,pdf';
const SEARCH_EXCLUDED_FOLDERS = ['.git', '.idea', '.vscode'];
const SEARCH_EXCLUDED_FILES = ['.DS_Store'];

const withSlashes = (path: string): string => path.replaceAll('\\', '/');

/** Whether a folder that the user names lies in the project, links resolved. */
export const isSafeRelativePath = (project: string, path: string): boolean =>
  !isAbsolute(path) &&
  !withSlashes(path).split('/').includes('..') &&
  !leadsOutOf(project, join(project, path));

/** Which files a search reads, the same for ripgrep and the built-in scanner. */
export interface SearchedFiles {
  project: string;
  /** Relative to the project. */
  folder: string;
  /** For ripgrep, where the last glob that matches wins: so the exclusions come last. */
  globs: string[];
  isExcluded(path: string): boolean;
  /** Both masks hold. */
  isWanted(path: string): boolean;
}

export function searchedFiles(
  project: string,
  { fileMask, dirMask = '', includeHidden }: SearchFilesRequest,
): SearchedFiles {
  const folder = isSafeRelativePath(project, dirMask) ? withSlashes(dirMask).replace(/\/+$/, '') : '';
  const isGlob = /[*?{}[\]]/.test(folder);
  const names = [...SEARCH_EXCLUDED_FOLDERS, ...(includeHidden ? [] : ['.*'])];
  const excluded = [
    `**/*.{${SEARCH_EXCLUDED_EXTENSIONS}}`,
    ...[...names, ...SEARCH_EXCLUDED_FILES].map((name) => `**/${name}`),
    ...names.map((name) => `**/${name}/**`),
  ];
  const matcher = (globs: string | string[]) => {
    const matches = picomatch(globs, { dot: true });
    return (path: string) => matches(withSlashes(relative(project, path)));
  };
  const masks = [
    ...(isGlob ? [`${folder}/**/*`] : []),
    // As ripgrep reads it: a mask without "/" is for names at any depth.
    ...(fileMask
      ? [fileMask.includes('/') ? fileMask.replace(/^(!?)\//, '$1') : fileMask.replace(/^!?/, '$&**/')]
      : []),
  ].map(matcher);
  const isExcluded = matcher(excluded);
  return {
    project,
    folder: isGlob ? '' : folder,
    globs: [...(fileMask ? [fileMask] : []), ...excluded.map((glob) => `!${glob}`)],
    isExcluded,
    isWanted: (path) => !isExcluded(path) && masks.every((matches) => matches(path)),
  };
}

/** Follows no links, as ripgrep doesn't. */
export async function* listSearchedFiles(
  files: SearchedFiles,
  onProblem: (message: string) => void,
  folder = join(files.project, files.folder),
): AsyncGenerator<string> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(({ message }) => {
    onProblem(message);
    return [];
  });
  for (const entry of entries) {
    const path = join(folder, entry.name);
    if (entry.isDirectory() && !files.isExcluded(path)) yield* listSearchedFiles(files, onProblem, path);
    else if (entry.isFile() && files.isWanted(path)) yield path;
  }
}

export async function listSubfolders(project: string | null, given = ''): Promise<string[]> {
  if (!project) return [];
  const prefix = isSafeRelativePath(project, given) ? withSlashes(given).replace(/\/+$/, '') : '';
  const entries = await readdir(join(project, prefix), { withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => (prefix ? `${prefix}/${name}` : name))
    .sort();
}
