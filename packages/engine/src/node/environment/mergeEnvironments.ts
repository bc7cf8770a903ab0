import type { EnvAddition } from '@pelmor/contract';
import { ensureEnvPath, ensureMapping, mappingOf, mergeEnvTrees } from './envTree';
import { isMapping, type Mapping } from './envYaml';
import { changeYamlTrees, type TreePair } from './profileFiles';
import { readFolderDotenv } from './requestEnvironment';

function childrenAt(tree: Mapping, path: readonly string[]): Mapping {
  return path.reduce((nodes, name) => {
    const node = nodes.get(name);
    return isMapping(node) ? mappingOf(node, 'children') : new Map();
  }, tree);
}

function overlay(tree: Mapping, path: string[], variables: [string, string][]): void {
  const values = ensureMapping(ensureEnvPath(tree, path), 'variables');
  for (const [key, value] of variables) values.set(key, value);
}

function hasValue(trees: TreePair, path: string[], key: string): boolean {
  return [trees.public, trees.private].some((tree) =>
    path.some((name, depth) => {
      const node = childrenAt(tree, path.slice(0, depth)).get(name);
      return isMapping(node) && (mappingOf(node, 'variables').get(key) ?? '') !== '';
    }),
  );
}

function add(
  trees: TreePair,
  above: string[],
  addition: EnvAddition,
  dotenv: Record<string, string>,
): string[] {
  const parent = [...above, ...addition.path];
  const asked = parent.pop();
  const siblings = childrenAt(mergeEnvTrees(trees.public, trees.private), parent);
  // A dot parts the names of an environment's key.
  if (!asked || (asked.includes('.') && !siblings.has(asked)))
    throw new Error(`"${asked ?? ''}" can't be an environment's name.`);
  let number = 1;
  const numbered = (name: string, separator: string) => (number > 1 ? name + separator + number : name);
  while (addition.isNew && siblings.has(numbered(asked, '-'))) number += 1;
  const name = numbered(asked, '-');
  const path = [...parent, name];

  const shown = addition.displayName && numbered(addition.displayName, ' ');
  if (shown && !childrenAt(trees.public, parent).has(name)) {
    const [topKey = ''] = parent;
    const top = trees.public.get(topKey);
    const topName = String((isMapping(top) && top.get('displayName')) || topKey);
    // The picker shows display names alone, and most collections have a "Staging".
    const isTold = shown.startsWith(topName);
    ensureEnvPath(trees.public, path).set('displayName', isTold ? shown : `${shown} (${topName})`);
  }
  // A sample that is in effect anyway is all that colleagues without a `.env` get.
  const isHidden = (key: string, value: string) =>
    (dotenv[key] && dotenv[key] !== value) || hasValue(trees, path, key);
  const added = (variables: Record<string, string>) =>
    Object.entries(variables).filter(([key, value]) => !addition.isTemplate || !isHidden(key, value));
  const privateVars = added(addition.privateVars);
  overlay(trees.public, path, added(addition.publicVars));
  if (privateVars.length > 0) overlay(trees.private, path, privateVars);
  const below = (addition.children ?? []).flatMap((child) => add(trees, path, child, dotenv));
  return [path.join('.'), ...below];
}

/** Adds to both files of a profile as they are at that moment. Gives the environments' keys, each before its children. */
export async function mergeEnvironments(
  folder: string,
  profile: string | undefined,
  additions: readonly EnvAddition[],
): Promise<string[]> {
  // Every environment inherits from the project's `.env`.
  const dotenv = additions.some(({ isTemplate }) => isTemplate) ? await readFolderDotenv(folder) : {};
  let keys: string[] = [];
  await changeYamlTrees(folder, profile, (trees) => {
    keys = additions.flatMap((addition) => add(trees, [], addition, dotenv));
    return trees;
  });
  return keys;
}
