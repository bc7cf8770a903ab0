import { readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { readFileBytes } from '../files/readFileBytes';
import { PELMOR_FOLDER } from './profileFiles';

export interface DotenvLine {
  /** Counted from 1, comments and empty lines included. */
  number: number;
  name: string;
  /** Absent when the line has no "=". */
  value?: string;
}

/** The lines that say something. Nothing is unescaped, and a "#" after the "=" belongs to the value. */
export function readDotenvLines(text: string): DotenvLine[] {
  return text.split('\n').flatMap((untrimmed, index) => {
    const line = untrimmed.trim();
    if (!line || line.startsWith('#')) return [];
    const equals = line.indexOf('=');
    if (equals === -1) return [{ number: index + 1, name: line }];
    return [{ number: index + 1, name: line.slice(0, equals).trim(), value: line.slice(equals + 1).trim() }];
  });
}

export function parseDotenv(text: string): Record<string, string> {
  return Object.fromEntries(
    readDotenvLines(text).flatMap(({ name, value }) =>
      !name || value === undefined ? [] : [[name, value.replace(/^(["'])(.*)\1$/s, '$2')]],
    ),
  );
}

/** Such a file is committed to show which variables a project needs; its values are made up. */
export const isDotenvSample = (path: string): boolean =>
  /^\.env\b.*\.(example|sample|template|dist|defaults)$/i.test(basename(path));

/** Whether it is an environment beside others: `.env` itself applies to all documents. */
export const isDotenvEnvironment = (path: string): boolean =>
  basename(path).startsWith('.env.') && !isDotenvSample(path);

/** Absolute paths of the regular files of one folder whose names begin with `.env`. */
export async function listDotenvFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isFile() && entry.name.startsWith('.env'))
    .map((entry) => join(folder, entry.name));
}

/**
 * The `.env` files of a folder and of its `.pelmor` as environments, by absolute path. The chosen file is always there,
 * with the variables of those that it builds on.
 */
export async function loadDotenvEnvironments(
  folder: string,
  hasOthers: boolean,
  chosen?: string | null,
): Promise<Map<string, Record<string, string>>> {
  const lists = await Promise.all([folder, join(folder, PELMOR_FOLDER)].map(listDotenvFiles));
  const paths = lists.flat().sort((a, b) => a.localeCompare(b));
  const texts = await Promise.all(paths.map((path) => readFileBytes(path).then(String, () => undefined)));
  const files = new Map(
    paths.flatMap((path, index) => {
      const text = texts[index];
      return text === undefined ? [] : [[path, parseDotenv(text)] as const];
    }),
  );
  if (chosen && files.has(chosen)) files.set(chosen, withSuffixChain(files, chosen));
  if (!hasOthers) return files;
  return new Map([...files].filter(([path]) => path === chosen || isDotenvEnvironment(path)));
}

/** `.env.a.b` builds on `.env.a`, and that on `.env`. */
export function dotenvSuffixChain(path: string): string[] {
  const name = basename(path);
  if (!name.startsWith('.env')) return [path];
  const parts = name.slice(1).split('.');
  return parts.map((_, index) => join(dirname(path), `.${parts.slice(0, index + 1).join('.')}`));
}

/** The variables of a `.env` file, with those that it builds on. */
const withSuffixChain = <Variables extends object>(
  files: ReadonlyMap<string, Variables>,
  path: string,
): Variables => Object.assign({}, ...dotenvSuffixChain(path).map((member) => files.get(member)));
