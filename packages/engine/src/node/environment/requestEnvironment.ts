import { lstat, readFile, realpath } from 'node:fs/promises';
import { dirname, isAbsolute, join, sep } from 'node:path';
import type { EnvVariables } from '@pelmor/contract';
import { isMissing } from '../files/fileQueue';
import { pathInside } from '../files/pathInside';
import { parseDotenv } from './dotenv';
import { loadEnvironmentData, loadOwnEnvironments } from './loadEnvironmentData';

export interface EnvironmentChoice {
  activeEnv?: string | null;
  activeProfile?: string | null;
}

/** The variables that apply to a document, or to the project when no document is given. */
export async function getRequestEnvironment(
  root: string,
  documentPath: string | undefined | null,
  { activeEnv, activeProfile }: EnvironmentChoice,
): Promise<EnvVariables> {
  const values = activeEnv ? await loadVariables(root, activeEnv, activeProfile) : {};
  return documentPath ? resolveDotenvChain(root, documentPath, values) : values;
}

async function loadVariables(
  root: string,
  activeEnv: string,
  activeProfile: string | null | undefined,
): Promise<EnvVariables> {
  // The keys of nested folders and of `.env` files are paths; for others there is no need to read them all.
  const isPath = /[\\/]/.test(activeEnv);
  const { data } = isPath
    ? await loadEnvironmentData(root, activeProfile, activeEnv)
    : await loadOwnEnvironments(root, activeProfile);
  return data.get(activeEnv) ?? {};
}

/**
 * Layers the environment between the `.env` files of the document's folders: the root's lies below it, those of
 * deeper folders above. A document outside the project gets the environment alone.
 */
export async function resolveDotenvChain(
  root: string,
  documentPath: string,
  values: EnvVariables,
): Promise<EnvVariables> {
  if (!isAbsolute(documentPath)) return values;
  const [realRoot, realDocument] = await Promise.all(
    [root, documentPath].map((path) => realpath(path).catch(() => '')),
  );
  if (!realRoot || !realDocument) return values;
  const path = pathInside(realRoot, dirname(realDocument));
  if (path === undefined) return values;

  const names = path ? path.split(sep) : [];
  const deeper = names.map((_, index) => join(realRoot, ...names.slice(0, index + 1)));
  const [rootLayer, ...layers] = await Promise.all([realRoot, ...deeper].map(readFolderDotenv));
  return Object.assign({}, rootLayer, values, ...layers);
}

async function readFolderDotenv(folder: string): Promise<Record<string, string>> {
  const path = join(folder, '.env');
  try {
    // A link could bring in a file from outside the project.
    return (await lstat(path)).isFile() ? parseDotenv(await readFile(path, 'utf8')) : {};
  } catch (error) {
    if (isMissing(error)) return {};
    throw error;
  }
}
