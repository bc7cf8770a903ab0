import { lstat, realpath } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, sep } from 'node:path';
import type { EnvFileProblem, EnvVariables } from '@pelmor/contract';
import { environmentLabel } from '../../environment/profileName';
import { chooseEnvironment } from '../../variables/unresolvedVariables';
import { isMissing } from '../files/fileQueue';
import { pathInside } from '../files/pathInside';
import { readFileBytes } from '../files/readFileBytes';
import { filesOutside } from '../files/refuseLinkOut';
import { dotenvSuffixChain, parseDotenv } from './dotenv';
import { loadEnvironmentData } from './loadEnvironmentData';
import { loadProfileEnvironments, PELMOR_FOLDER, profileFileNames } from './profileFiles';

export interface EnvironmentChoice {
  activeEnv?: string | null;
  activeProfile?: string | null;
}

export interface RequestEnvironment {
  variables: EnvVariables;
  /** Files of the active environment that can't be read: its variables may be missing or have other values. */
  problems: EnvFileProblem[];
  /**
   * Files of the active environment that lie outside the project, through links. People share environments that way,
   * but a stranger's project may link to those of another one, and send its secrets.
   */
  outsideFiles: string[];
  /** Says that the active environment is gone, say with a pull. One in a file that can't be read may still be there. */
  missing?: string;
}

export const describeMissing = (key: string): string =>
  `The environment "${environmentLabel(key)}" is missing. ${chooseEnvironment} to use instead.`;

/** Gets a sentence for a missing environment, and for each `.env` that is a link, a pipe or the like. */
type OnSkipped = (reason: string) => void;

/** The variables that apply to a document; one without a file, such as an untitled one, lies in the project's folder. */
export async function getRequestEnvironment(
  root: string,
  documentPath: string | undefined | null,
  { activeEnv, activeProfile }: EnvironmentChoice,
  onSkipped?: OnSkipped,
): Promise<RequestEnvironment> {
  const { variables, ...active } = activeEnv
    ? await loadActiveEnvironment(root, activeEnv, activeProfile)
    : { variables: {}, problems: [], outsideFiles: [] };
  if (variables)
    return { ...active, variables: await resolveDotenvChain(root, documentPath, variables, onSkipped) };
  // The project's `.env` alone may hold the server and the keys of production.
  const missing = describeMissing(activeEnv ?? '');
  onSkipped?.(missing);
  return { ...active, variables: {}, ...(active.problems.length === 0 && { missing }) };
}

async function loadActiveEnvironment(
  root: string,
  key: string,
  profile: string | null | undefined,
): Promise<Omit<RequestEnvironment, 'variables'> & { variables?: EnvVariables }> {
  // The keys of nested folders and of `.env` files are paths; for others there is no need to read them all.
  if (!/[\\/]/.test(key)) {
    const { data, problems } = await loadProfileEnvironments(root, profile ?? undefined);
    const outsideFiles = filesOutside(root, profilePaths(root, profile));
    return { variables: data.get(key), problems, outsideFiles };
  }
  const { data, problems, sourcePaths, sourceProfiles } = await loadEnvironmentData(root, profile, key);
  // A `.env` file holds all of its variables itself.
  const isDotenv = isAbsolute(key);
  const folder = join(root, sourcePaths?.get(key) ?? '');
  const folders = isDotenv ? [] : [folder, join(folder, PELMOR_FOLDER)];
  const paths = isDotenv ? dotenvSuffixChain(key) : profilePaths(folder, sourceProfiles?.get(key) ?? profile);
  return {
    variables: data.get(key),
    problems: problems.filter(({ path }) => folders.includes(dirname(path))),
    outsideFiles: filesOutside(root, paths),
  };
}

/** With the places of earlier versions. */
const profilePaths = (folder: string, profile?: string | null): string[] =>
  Object.values(profileFileNames(profile ?? undefined)).flatMap((name) => [
    join(folder, name),
    join(folder, basename(name)),
  ]);

/** The real folder of a document; a recorded request's may be gone by now, and its folder with it. */
async function folderOf(documentPath: string): Promise<string> {
  const real = await realpath(documentPath).catch(() => undefined);
  if (real) return dirname(real);
  let folder = dirname(documentPath);
  while (folder !== dirname(folder)) {
    const found = await realpath(folder).catch(() => undefined);
    if (found) return found;
    folder = dirname(folder);
  }
  return folder;
}

/**
 * Layers the environment between the `.env` files of the document's folders: the root's lies below it, those of
 * deeper folders above. A document outside the project gets the environment alone.
 */
export async function resolveDotenvChain<Value>(
  root: string,
  documentPath: string | undefined | null,
  values: Record<string, Value>,
  onSkipped?: OnSkipped,
): Promise<Record<string, Value | string>> {
  if (documentPath && !isAbsolute(documentPath)) return values;
  const realRoot = await realpath(root).catch(() => '');
  if (!realRoot) return values;
  const path = pathInside(realRoot, documentPath ? await folderOf(documentPath) : realRoot);
  if (path === undefined) return values;

  const names = path ? path.split(sep) : [];
  const deeper = names.map((_, index) => join(realRoot, ...names.slice(0, index + 1)));
  const [rootLayer, ...layers] = await Promise.all(
    [realRoot, ...deeper].map((folder) => readFolderDotenv(folder, onSkipped)),
  );
  return Object.assign({}, rootLayer, values, ...layers);
}

export async function readFolderDotenv(
  folder: string,
  onSkipped?: OnSkipped,
): Promise<Record<string, string>> {
  const path = join(folder, '.env');
  try {
    // A link could bring in a file from outside the project.
    if ((await lstat(path)).isFile()) return parseDotenv(String(await readFileBytes(path)));
    onSkipped?.(`${path} is no regular file, so its variables are not used.`);
    return {};
  } catch (error) {
    if (isMissing(error)) return {};
    throw error;
  }
}
