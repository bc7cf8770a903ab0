import type { EnvAddition } from '@pelmor/contract';
import { ensureEnvPath, ensureMapping, mappingOf, mergeEnvTrees } from './envTree';
import { isMapping, type Mapping } from './envYaml';
import { changeYamlTrees, type TreePair } from './profileFiles';

function childrenAt(tree: Mapping, path: readonly string[]): Mapping {
  return path.reduce((nodes, name) => {
    const node = nodes.get(name);
    return isMapping(node) ? mappingOf(node, 'children') : new Map();
  }, tree);
}

function overlay(tree: Mapping, path: string[], variables: Record<string, string>): void {
  const values = ensureMapping(ensureEnvPath(tree, path), 'variables');
  for (const [key, value] of Object.entries(variables)) values.set(key, value);
}

function add(trees: TreePair, above: string[], addition: EnvAddition): string[] {
  const parent = [...above, ...addition.path];
  const asked = parent.pop();
  // A dot parts the names of an environment's key.
  if (!asked || asked.includes('.')) throw new Error(`"${asked ?? ''}" can't be an environment's name.`);
  const siblings = childrenAt(mergeEnvTrees(trees.public, trees.private), parent);
  let number = 1;
  const numbered = (name: string, separator: string) => (number > 1 ? name + separator + number : name);
  while (addition.isNew && siblings.has(numbered(asked, '-'))) number += 1;
  const name = numbered(asked, '-');
  const path = [...parent, name];

  if (addition.displayName && !childrenAt(trees.public, parent).has(name))
    ensureEnvPath(trees.public, path).set('displayName', numbered(addition.displayName, ' '));
  overlay(trees.public, path, addition.publicVars);
  if (Object.keys(addition.privateVars).length > 0) overlay(trees.private, path, addition.privateVars);
  return [path.join('.'), ...(addition.children ?? []).flatMap((child) => add(trees, path, child))];
}

/** Adds to both files of a profile as they are at that moment. Gives the environments' keys, each before its children. */
export async function mergeEnvironments(
  folder: string,
  profile: string | undefined,
  additions: readonly EnvAddition[],
): Promise<string[]> {
  let keys: string[] = [];
  await changeYamlTrees(folder, profile, (trees) => {
    keys = additions.flatMap((addition) => add(trees, [], addition));
    return trees;
  });
  return keys;
}
