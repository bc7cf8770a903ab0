import type { Dirent } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import type { EnvFileProblem, NestedEnvSource } from '@pelmor/contract';
import { DEFAULT_PROFILE, nestedEnvKey } from '../../environment/profileName';
import { loadDotenvEnvironments } from './dotenv';
import type { Environments } from './envTree';
import { listProfiles, loadProfileEnvironments, PELMOR_FOLDER, readYamlTrees } from './profileFiles';

const DEEPEST = 8;
const MOST_FOLDERS = 100;
const FOLDERS_AT_ONCE = 64;
const CACHE_MILLISECONDS = 15_000;
const SKIPPED = new Set('node_modules dist build out vendor venv __pycache__ Pods target'.split(' '));

/** Folders below the root that hold documents or environments of their own; the shallowest come first. */
export async function findNestedEnvDirs(root: string): Promise<string[]> {
  const found: string[] = [];
  let level = [root];
  for (let depth = 0; depth <= DEEPEST && level.length > 0; depth++) {
    const next: string[] = [];
    for (let start = 0; start < level.length && found.length < MOST_FOLDERS; start += FOLDERS_AT_ONCE) {
      const folders = level.slice(start, start + FOLDERS_AT_ONCE);
      const listings = await Promise.all(
        folders.map((folder) => readdir(folder, { withFileTypes: true }).catch(() => [])),
      );
      for (const [index, folder] of folders.entries()) {
        const entries = listings[index] ?? [];
        if (folder !== root && entries.some(marksFolder)) found.push(folder);
        for (const entry of entries) if (isWalked(entry)) next.push(join(folder, entry.name));
      }
    }
    level = next;
  }
  return found.slice(0, MOST_FOLDERS);
}

function marksFolder(entry: Dirent): boolean {
  if (entry.isDirectory()) return entry.name === PELMOR_FOLDER;
  return entry.isFile() && (entry.name.endsWith('.pelm') || /^\.env(\.|$)/.test(entry.name));
}

const isWalked = (entry: Dirent) =>
  entry.isDirectory() && !entry.name.startsWith('.') && !SKIPPED.has(entry.name);

const cache = new Map<string, { folders: Promise<string[]>; expires: number }>();

export function getNestedEnvDirsCached(root: string): Promise<string[]> {
  const cached = cache.get(root);
  if (cached && cached.expires > Date.now()) return cached.folders;
  const folders = findNestedEnvDirs(root);
  cache.set(root, { folders, expires: Date.now() + CACHE_MILLISECONDS });
  return folders;
}

export interface NestedEnvironments extends Environments {
  /** Environment keys to the folder, relative to the root, and to the profile that they come from. */
  sourcePaths: Map<string, string>;
  sourceProfiles: Map<string, string>;
  problems: EnvFileProblem[];
}

const relativePath = (root: string, folder: string) => relative(root, folder).split(sep).join('/');

export async function loadNestedEnvSources(
  root: string,
  folders: readonly string[],
  activeKey?: string | null,
): Promise<NestedEnvironments> {
  const all: NestedEnvironments = {
    data: new Map(),
    displayNames: new Map(),
    sourcePaths: new Map(),
    sourceProfiles: new Map(),
    problems: [],
  };
  const loaded = await Promise.all(folders.map((folder) => loadFolder(folder, activeKey)));
  for (const [index, folder] of folders.entries()) {
    const path = relativePath(root, folder);
    for (const { profile, data, displayNames, problems } of loaded[index]?.profiles ?? []) {
      // The sentences begin with the file's path in its own folder.
      all.problems.push(
        ...problems.map((problem) => ({ ...problem, message: `${path}/${problem.message}` })),
      );
      const isDefault = profile === DEFAULT_PROFILE;
      for (const [name, variables] of data) {
        const key = nestedEnvKey(path, profile, name);
        const displayName = displayNames.get(name) ?? name;
        all.data.set(key, variables);
        all.displayNames.set(key, isDefault ? displayName : `${displayName} (${profile})`);
        all.sourcePaths.set(key, path);
        all.sourceProfiles.set(key, profile);
      }
    }
    for (const [key, variables] of loaded[index]?.dotenv ?? []) all.data.set(key, variables);
  }
  return all;
}

async function loadFolder(folder: string, activeKey?: string | null) {
  const profiles = await Promise.all(
    (await listProfiles(folder)).map(async (profile) => ({
      profile,
      ...(await loadProfileEnvironments(folder, profile)),
    })),
  );
  const hasOwn = profiles.some(({ data }) => data.size > 0);
  return { profiles, dotenv: await loadDotenvEnvironments(folder, hasOwn, activeKey) };
}

/** The trees of nested folders, for the editor; empty ones are left out. */
export async function readNestedEnvSources(
  root: string,
  folders: readonly string[],
): Promise<NestedEnvSource[]> {
  const sources = await Promise.all(
    folders.map(async (projectPath) => {
      const relPath = relativePath(root, projectPath);
      const profiles = await listProfiles(projectPath);
      return Promise.all(
        profiles.map(async (profile) => ({
          projectPath,
          relPath,
          profile,
          ...(await readYamlTrees(projectPath, profile)),
        })),
      );
    }),
  );
  return sources
    .flat()
    .filter(
      (source) =>
        source.problems || Object.keys(source.public).length > 0 || Object.keys(source.private).length > 0,
    );
}
