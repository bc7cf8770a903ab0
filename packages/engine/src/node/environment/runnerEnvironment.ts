import { readFile } from 'node:fs/promises';
import { basename, dirname, extname, join, relative, resolve } from 'node:path';
import type { EnvVariables } from '@pelmor/contract';
import { isMissing } from '../files/fileQueue';
import { pathInside } from '../files/pathInside';
import { readFileBytes } from '../files/readFileBytes';
import { filesOutside, leadsOutOf } from '../files/refuseLinkOut';
import {
  isDotenvEnvironment,
  isDotenvSample,
  listDotenvFiles,
  loadDotenvEnvironments,
  parseDotenv,
  readDotenvLines,
} from './dotenv';
import { flattenEnvTree, mappingOf, mergeEnvTrees } from './envTree';
import { describeUnreadable, isMapping, type Mapping, parseEnvYaml } from './envYaml';
import { PELMOR_FOLDER, profileFileNames, profilesIn } from './profileFiles';

/** Variable names to texts; lists, records and nulls are left out. */
export type VariableMap = Record<string, string>;

export interface LoadedVariables {
  variables: VariableMap;
  /** Those whose value stands only in a private file, so that reports mask it. */
  privateNames: string[];
}

export interface EnvProfileInfo {
  name: string;
  source: 'yaml' | 'legacy-dotenv';
  publicFile?: string;
  privateFile?: string;
  /** Dotted paths, parents before children. */
  environments?: string[];
  /** Environments, too; of a profile that has no other, also `.env` itself. */
  dotEnvFiles?: string[];
}

const HALF = /^env(-[a-z0-9-]+)?-(public|private)\.yaml$/;

/** The file of the option `--env`: YAML by its extension, else `.env` lines. A profile's public file brings its private one. */
export async function loadEnvFile(path: string, environment?: string): Promise<LoadedVariables> {
  // An unset variable of a build server gives this, and all environments merged would send the last one's values.
  if (environment?.trim() === '')
    throw new Error('The name after --environment is empty. Name an environment, or leave the option out.');
  // `--env <(…)` is a pipe that the shell has made, and somebody writes to it.
  const text = path.startsWith('/dev/') ? await readFile(path, 'utf8') : String(await readFileBytes(path));
  if (!/^\.ya?ml$/i.test(extname(path))) return { variables: parseDotEnvStrict(text), privateNames: [] };
  const tree = await parseTree(text, path);
  const half = HALF.exec(basename(path))?.[2];
  const otherPath = half === 'private' ? path.replace(/private\.yaml$/, 'public.yaml') : privateHalf(path);
  const other = await parseTree(half && (await readIfPresent(otherPath)), otherPath);
  const [shared, secret] = half === 'private' ? [other, tree] : [tree, other];
  const profile = mergeEnvTrees(shared, secret);
  if (!environment)
    refuseMixture(flattenEnvTree(profile).data, allVariables(profile), 'Choose one with --environment.');
  // Whoever names the private file wants nothing of the public one.
  if (half === 'private') return withPrivateNames(selectVariables(tree, environment));
  return withPrivateNames(selectVariables(profile, environment), findVariables(shared, environment));
}

const privateHalf = (path: string) => path.replace(/public\.yaml$/, 'private.yaml');

/** Which files outside its project the option `--env` reads: a stranger's project may link to another one's secrets. */
export function envFilesOutside(path: string): string[] {
  const folder = dirname(resolve(path));
  const own = basename(folder) === PELMOR_FOLDER ? dirname(folder) : folder;
  // The folder may itself be a link.
  const project = pathInside(process.cwd(), own) && leadsOutOf(process.cwd(), own) ? process.cwd() : own;
  return path.startsWith('/dev/') ? [] : filesOutside(project, [path, privateHalf(path)]);
}

export async function profileFilesOutside(project: string, profile: string): Promise<string[]> {
  const { publicFile, privateFile, dotEnvFiles = [] } = (await readProfile(project, profile)).info;
  return filesOutside(
    project,
    [publicFile, privateFile, ...dotEnvFiles].flatMap((path) => path ?? []),
  );
}

const withPrivateNames = (variables: VariableMap, shared: VariableMap = {}): LoadedVariables => ({
  variables,
  privateNames: Object.keys(variables).filter((name) => variables[name] !== shared[name]),
});

export function parseDotEnvStrict(text: string): VariableMap {
  for (const { number, name, value } of readDotenvLines(text)) {
    if (value === undefined) throw new Error(`Malformed line ${number} in .env file: missing "="`);
    if (!name) throw new Error(`Malformed line ${number} in .env file: empty key`);
  }
  return parseDotenv(text);
}

/**
 * Who chooses no environment gets the variables of all. Where these contradict each other, that would send the secrets
 * of one to the server of another.
 */
function refuseMixture(
  environments: ReadonlyMap<string, EnvVariables>,
  mixture: VariableMap,
  advice: string,
): void {
  for (const [name, value] of Object.entries(mixture)) {
    const holders = [...environments].filter(([, variables]) => Object.hasOwn(variables, name));
    if (holders.every(([, variables]) => String(variables[name]) === value)) continue;
    const names = holders.map(([environment]) => environment).join(', ');
    throw new Error(`Several environments give "${name}" different values: ${names}. ${advice}`);
  }
}

function selectVariables(tree: Mapping, environment?: string): VariableMap {
  const found = findVariables(tree, environment);
  if (found) return found;
  throw new Error(
    `Environment "${environment}" not found in this file. Available: ${pathsOf(tree).join(', ')}`,
  );
}

/**
 * One environment, found by its own name at any depth or by its path (`shop/staging`, or `shop.staging` as the app
 * shows it), or all variables of the tree. `/staging` is the one at the top, where another lies deeper.
 */
function findVariables(tree: Mapping, environment?: string): VariableMap | undefined {
  if (!environment || ![...tree.values()].some(isMapping)) return allVariables(tree);
  return (
    findEnvironment(tree, environment, {}) ??
    variablesAt(tree, environment.replace(/^\//, '').split('/')) ??
    variablesAt(tree, environment.split('.'))
  );
}

export async function listEnvironmentPaths(text: string): Promise<string[]> {
  return pathsOf(await parseTree(text));
}

export async function listEnvProfiles(project: string): Promise<EnvProfileInfo[]> {
  const names = await profilesIn([join(project, PELMOR_FOLDER)]);
  return Promise.all(names.map(async (name) => (await readProfile(project, name)).info));
}

/** The variables of a profile, narrowed to one environment when its dotted path is given. */
export async function resolveProfileEnvironment(
  project: string,
  profile: string,
  environment?: string,
): Promise<LoadedVariables> {
  const names = await profilesIn([join(project, PELMOR_FOLDER)]);
  if (!names.includes(profile)) {
    throw new Error(`Unknown profile "${profile}". Available: ${names.join(', ')}`);
  }
  const { info, tree, publicTree } = await readProfile(project, profile);
  const { dotEnvFiles = [], environments = [] } = info;
  const file = resolve(project, environment ?? '');
  if (dotEnvFiles.includes(file)) {
    const variables = (await loadDotenvEnvironments(project, true, file)).get(file) ?? {};
    return { variables, privateNames: [] };
  }
  if (info.source === 'legacy-dotenv' && !environment) {
    return { variables: await mergeDotenvFiles(project, dotEnvFiles), privateNames: [] };
  }
  if (!environment) {
    const variables = allVariables(tree);
    refuseMixture(flattenEnvTree(tree).data, variables, 'Choose one as `environment`.');
    return withPrivateNames(variables, allVariables(publicTree));
  }

  const path = environment.split('.');
  const variables = variablesAt(tree, path);
  if (variables) return withPrivateNames(variables, variablesAt(publicTree, path));
  const available = [...environments, ...dotEnvFiles.map((path) => relative(project, path))].join(', ');
  throw new Error(`Environment "${environment}" not found in profile "${profile}". Available: ${available}`);
}

/** Each file adds to those whose names it extends: `.env.eu.west` to `.env.eu`, and that to `.env`. */
async function mergeDotenvFiles(project: string, paths: string[]): Promise<VariableMap> {
  const texts = await Promise.all(paths.map((path) => readFileBytes(path).then(String, () => '')));
  const files = paths.map((path, index) => ({
    path,
    name: basename(path),
    values: parseDotenv(texts[index] ?? ''),
  }));
  const environments = files
    .filter(({ name }) => !files.some((other) => other.name.startsWith(`${name}.`)))
    .map(({ path, name }): [string, VariableMap] => {
      const layers = files.filter((other) => `${name}.`.startsWith(`${other.name}.`));
      return [relative(project, path), Object.assign({}, ...layers.map(({ values }) => values))];
    });
  const variables: VariableMap = Object.assign({}, ...files.map(({ values }) => values));
  refuseMixture(new Map(environments), variables, 'Choose one as `environment`.');
  return variables;
}

async function readProfile(
  project: string,
  name: string,
): Promise<{ info: EnvProfileInfo; tree: Mapping; publicTree: Mapping }> {
  const files = profileFileNames(name);
  const publicFile = join(project, files.publicFile);
  const privateFile = join(project, files.privateFile);
  const [publicText, privateText] = await Promise.all([publicFile, privateFile].map(readIfPresent));
  const publicTree = await parseTree(publicText, publicFile);
  const tree = mergeEnvTrees(publicTree, await parseTree(privateText, privateFile));
  const environments = pathsOf(tree);
  const folders = [project, join(project, PELMOR_FOLDER)];
  const listed = await Promise.all(folders.map(listDotenvFiles));
  const dotEnvFiles = listed.flatMap((paths) => paths.filter((path) => !isDotenvSample(path)).sort());
  if (environments.length === 0)
    return { info: { name, source: 'legacy-dotenv', dotEnvFiles }, tree, publicTree };
  const info: EnvProfileInfo = { name, source: 'yaml', environments };
  const beside = dotEnvFiles.filter(isDotenvEnvironment);
  if (beside.length > 0) info.dotEnvFiles = beside;
  if (publicText) info.publicFile = publicFile;
  if (privateText) info.privateFile = privateFile;
  return { info, tree, publicTree };
}

const readIfPresent = (path: string): Promise<string | undefined> =>
  readFileBytes(path).then(String, (error) => {
    if (isMissing(error)) return undefined;
    throw error;
  });

async function parseTree(text = '', path = 'The file'): Promise<Mapping> {
  const tree = await parseEnvYaml(text).catch((error) => {
    throw new Error(describeUnreadable(path, error));
  });
  return isMapping(tree) ? tree : new Map();
}

function findEnvironment(nodes: Mapping, wanted: string, inherited: VariableMap): VariableMap | undefined {
  for (const [name, node] of nodes) {
    if (!isMapping(node)) continue;
    const variables = { ...inherited, ...ownVariables(node) };
    const found =
      name === wanted ? variables : findEnvironment(mappingOf(node, 'children'), wanted, variables);
    if (found) return found;
  }
}

function variablesAt(tree: Mapping, names: string[]): VariableMap | undefined {
  let nodes = tree;
  const variables: VariableMap = {};
  for (const name of names) {
    const node = nodes.get(name);
    if (!isMapping(node)) return undefined;
    Object.assign(variables, ownVariables(node));
    nodes = mappingOf(node, 'children');
  }
  return variables;
}

function allVariables(nodes: Mapping): VariableMap {
  const variables: VariableMap = {};
  for (const [name, node] of nodes) {
    if (isMapping(node)) {
      Object.assign(variables, ownVariables(node), allVariables(mappingOf(node, 'children')));
    } else {
      Object.assign(variables, scalarTexts(new Map([[name, node]])));
    }
  }
  return variables;
}

function pathsOf(nodes: Mapping, prefix = ''): string[] {
  return [...nodes].flatMap(([name, node]) =>
    isMapping(node) ? [prefix + name, ...pathsOf(mappingOf(node, 'children'), `${prefix}${name}.`)] : [],
  );
}

const ownVariables = (node: Mapping): VariableMap => scalarTexts(mappingOf(node, 'variables'));

function scalarTexts(mapping: Mapping): VariableMap {
  return Object.fromEntries(
    [...mapping].flatMap(([name, value]) =>
      value === null || typeof value === 'object' ? [] : [[name, String(value)]],
    ),
  );
}
