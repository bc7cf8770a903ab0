import { isUtf8 } from 'node:buffer';
import { existsSync } from 'node:fs';
import { chmod, lstat, mkdir, readdir, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { EnvFileProblem, EnvTree, EnvYamlTrees } from '@pelmor/contract';
import { DEFAULT_PROFILE, PELMOR_FOLDER, profileFileNames } from '../../environment/profileName';
import { isMissing, queueForFile, realTarget } from '../files/fileQueue';
import { readFileBytes } from '../files/readFileBytes';
import { refuseLinkOut } from '../files/refuseLinkOut';
import { writeFilesAtomic } from '../files/writeFileAtomic';
import {
  type Environments,
  flattenEnvTree,
  holdsOnlyEnvironments,
  mergeEnvTrees,
  toEnvTree,
} from './envTree';
import {
  copyMapping,
  describeUnreadable,
  isMapping,
  type Mapping,
  parseEnvYaml,
  stringifyEnvYaml,
  toMapping,
  YamlProblem,
} from './envYaml';

export { PELMOR_FOLDER, profileFileNames };

export const refuseLinkedPelmorFolder = (folder: string): Promise<void> =>
  refuseLinkOut(folder, join(folder, PELMOR_FOLDER));

/** "default", then the profiles whose files lie in `.pelmor` or, from earlier versions, in the folder itself. */
export const listProfiles = (folder: string): Promise<string[]> =>
  profilesIn([join(folder, PELMOR_FOLDER), folder]);

export async function profilesIn(folders: readonly string[]): Promise<string[]> {
  const listings = await Promise.all(
    folders.map((folder) => readdir(folder, { withFileTypes: true }).catch(() => [])),
  );
  const names = listings.flat().flatMap((entry) => {
    const name = /^env-([a-z0-9-]+)-(public|private)\.yaml$/.exec(entry.name)?.[1];
    return name && entry.isFile() ? [name] : [];
  });
  return [...new Set([DEFAULT_PROFILE, ...names])];
}

/** Git has only the public file: a private one may be what is left of a profile that somebody has deleted. */
export function hasProfile(folder: string, profile: string, isPrivate = false): boolean {
  const { publicFile, privateFile } = profileFileNames(profile);
  return (isPrivate ? [publicFile, privateFile] : [publicFile]).some(
    (name) => existsSync(join(folder, name)) || existsSync(join(folder, basename(name))),
  );
}

export interface EnvTreeFile {
  tree: Mapping;
  /** Relative to the folder: the file itself, or the copy of an earlier version in the folder's root. */
  usedPath: string;
  bytes?: Buffer;
  /** The file exists, but its content can't be used: it must not be written over. */
  problem?: EnvFileProblem;
}

export async function readEnvYamlTree(folder: string, relativePath: string): Promise<EnvTreeFile> {
  const file = await readTreeFile(folder, relativePath);
  const legacyPath = basename(relativePath);
  const legacy = file || legacyPath === relativePath ? file : await readTreeFile(folder, legacyPath);
  return legacy ?? { tree: new Map(), usedPath: relativePath };
}

/** By path. A large file takes a second to parse, and every request and every list of environments reads it. */
const parsed = new Map<string, { bytes: Buffer; tree: unknown }>();

/** The tree is shared by all readers: copy it before changing it. */
async function parseTreeFile(path: string, bytes: Buffer): Promise<unknown> {
  const known = parsed.get(path);
  if (known?.bytes.equals(bytes)) return known.tree;
  const tree = await parseEnvYaml(bytes.toString('utf8'));
  parsed.set(path, { bytes, tree });
  return tree;
}

async function readTreeFile(folder: string, usedPath: string): Promise<EnvTreeFile | undefined> {
  const path = join(folder, usedPath);
  try {
    const bytes = await readFileBytes(path);
    if (!isUtf8(bytes)) throw new Error("It isn't UTF-8 text");
    const tree = (await parseTreeFile(path, bytes)) ?? new Map();
    if (!isMapping(tree)) throw new YamlProblem('Names of environments are expected', 1, 1);
    return { tree, usedPath, bytes };
  } catch (error) {
    if (isMissing(error)) return undefined;
    const place = error instanceof YamlProblem ? { line: error.line, column: error.column } : {};
    const message = describeUnreadable(usedPath, error);
    return { tree: new Map(), usedPath, problem: { path, message, ...place } };
  }
}

interface ProfileTrees {
  publicFile: EnvTreeFile;
  privateFile: EnvTreeFile;
  problems: EnvFileProblem[];
}

async function readProfile(folder: string, profile?: string): Promise<ProfileTrees> {
  const names = profileFileNames(profile);
  const [publicFile, privateFile] = await Promise.all([
    readEnvYamlTree(folder, names.publicFile),
    readEnvYamlTree(folder, names.privateFile),
  ]);
  const problems = [publicFile, privateFile].flatMap(({ problem }) => problem ?? []);
  return { publicFile, privateFile, problems };
}

export async function loadProfileEnvironments(
  folder: string,
  profile?: string,
): Promise<Environments & { profileFile: string; problems: EnvFileProblem[] }> {
  const { publicFile, privateFile, problems } = await readProfile(folder, profile);
  const environments = flattenEnvTree(mergeEnvTrees(publicFile.tree, privateFile.tree));
  return { ...environments, profileFile: publicFile.usedPath, problems };
}

export async function readYamlTrees(folder: string, profile?: string): Promise<EnvYamlTrees> {
  const { publicFile, privateFile, problems } = await readProfile(folder, profile);
  return {
    public: toEnvTree(publicFile.tree),
    private: toEnvTree(privateFile.tree),
    ...(problems.length > 0 && { problems }),
  };
}

/** Replaces both halves of a profile, or neither. */
export const saveYamlTrees = (
  folder: string,
  profile: string | undefined,
  publicTree: EnvTree,
  privateTree: EnvTree,
): Promise<void> =>
  changeYamlTrees(folder, profile, (trees) => ({
    public: withPlainValues(toMapping(publicTree, trees.public), trees.public),
    private: withPlainValues(toMapping(privateTree, trees.private), trees.private),
  }));

/** Values that stand where environments are expected are never shown to the editor, so it can't send them back. */
function withPlainValues(tree: Mapping, previous: Mapping): Mapping {
  for (const [name, value] of previous) {
    if (!isMapping(value) && value !== null && !tree.has(name)) tree.set(name, value);
  }
  return tree;
}

/** Maps compare as equal in any order. */
const toEntries = (value: unknown): unknown =>
  isMapping(value) ? { entries: [...value].map(([key, inner]) => [key, toEntries(inner)]) } : value;

export type TreePair = { public: Mapping; private: Mapping };

export async function changeYamlTrees(
  folder: string,
  profile: string | undefined,
  change: (trees: TreePair) => TreePair,
): Promise<void> {
  const names = profileFileNames(profile);
  return queueForFile(join(folder, names.publicFile), async () => {
    const { publicFile, privateFile, problems } = await readProfile(folder, profile);
    const [problem] = problems;
    if (problem) {
      throw new Error(
        `${problem.message}. Nothing was saved, because that would wipe the file. Mend it first.`,
      );
    }
    const trees = change({
      public: copyMapping(publicFile.tree),
      private: copyMapping(privateFile.tree),
    });
    const halves = [
      { name: names.publicFile, read: publicFile, tree: trees.public },
      // Its secrets are not for the machine's other users.
      { name: names.privateFile, read: privateFile, tree: trees.private, mode: 0o600 },
    ];
    // A file that says the same as before keeps its quoting and its blank lines.
    const changed = halves.filter(
      ({ name, read, tree }) =>
        !existsSync(join(folder, name)) || !isDeepStrictEqual(toEntries(read.tree), toEntries(tree)),
    );
    const files = await Promise.all(
      changed.map(async ({ name, read, tree, mode }) => ({
        path: join(folder, name),
        mode,
        data: await stringifyEnvYaml(tree, read.bytes?.toString('utf8')),
      })),
    );
    await refuseLinkedPelmorFolder(folder);
    await refuseForeignTarget(folder, names.publicFile, publicFile.tree);
    await refuseForeignTarget(folder, names.privateFile, privateFile.tree);
    await mkdir(join(folder, PELMOR_FOLDER), { recursive: true });
    // A file that exists keeps its mode, and earlier versions let everybody read it.
    for (const { path, mode } of files)
      if (mode)
        await stat(path)
          .then((found) => chmod(path, found.mode & mode))
          .catch(() => {});
    await writeFilesAtomic(files);
    await Promise.all([publicFile, privateFile].map((file) => removeLegacyCopy(folder, file)));
  });
}

/** People keep environments elsewhere and link to them, but a stranger's link may name any file, or a missing one. */
async function refuseForeignTarget(folder: string, name: string, loaded: Mapping): Promise<void> {
  const path = join(folder, name);
  if (!existsSync(path)) return refuseLinkOut(folder, path);
  if (!(await lstat(path)).isSymbolicLink()) return;
  const target = realTarget(path);
  if (/^env(-.+)?-(public|private)\.yaml$/.test(basename(target)) || holdsOnlyEnvironments(loaded)) return;
  throw new Error(`${name} is a link to ${target}, which is no environment file, so nothing was saved.`);
}

/** Only a copy that was loaded has its values in the new file. */
async function removeLegacyCopy(folder: string, { usedPath }: EnvTreeFile): Promise<void> {
  if (usedPath === basename(usedPath)) await rm(join(folder, usedPath), { force: true }).catch(() => {});
}
