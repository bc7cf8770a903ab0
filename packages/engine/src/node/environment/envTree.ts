import type { EnvTree, EnvVariables } from '@pelmor/contract';
import { isMapping, type Mapping, toPlainValue, toRecord } from './envYaml';

/** Environments by key, in the order of the files. */
export interface Environments {
  data: Map<string, EnvVariables>;
  displayNames: Map<string, string>;
}

/** Lays the private half of a profile over the public one. */
export function mergeEnvTrees(publicTree: Mapping, privateTree: Mapping): Mapping {
  return overlay(publicTree, privateTree, (publicNode, privateNode) => {
    // An environment is never hidden by a stray value or by an empty name in the other half.
    if (!isMapping(publicNode)) return isMapping(privateNode) ? privateNode : (privateNode ?? publicNode);
    if (!isMapping(privateNode)) return publicNode;
    const children = mergeEnvTrees(mappingOf(publicNode, 'children'), mappingOf(privateNode, 'children'));
    const merged = overlay(publicNode, privateNode, mergeValue);
    return children.size > 0 ? merged.set('children', children) : merged;
  });
}

function mergeValue(publicValue: unknown, privateValue: unknown): unknown {
  // A name with nothing after it, or with commented lines only, reads as null and takes no public value away.
  return isMapping(publicValue) && isMapping(privateValue)
    ? overlay(publicValue, privateValue, mergeValue)
    : (privateValue ?? publicValue);
}

function overlay(
  below: Mapping,
  above: Mapping,
  merge: (below: unknown, above: unknown) => unknown,
): Mapping {
  const result = new Map(below);
  for (const [key, value] of above) result.set(key, below.has(key) ? merge(below.get(key), value) : value);
  return result;
}

/** Every environment that pickers show, with the variables that it inherits. */
export function flattenEnvTree(tree: Mapping): Environments {
  const environments: Environments = { data: new Map(), displayNames: new Map() };
  const walk = (nodes: Mapping, prefix: string, inherited: EnvVariables, parentHidden: boolean) => {
    for (const [name, node] of envNodes(nodes)) {
      const fullName = prefix + name;
      const variables = { ...inherited, ...toRecord(variablesOf(node)) };
      const flag = node.get('intermediate');
      const hidden = typeof flag === 'boolean' ? flag : parentHidden;
      if (!hidden) {
        environments.data.set(fullName, variables);
        const displayName = displayNameOf(node);
        if (displayName) environments.displayNames.set(fullName, displayName);
      }
      walk(mappingOf(node, 'children'), `${fullName}.`, variables, hidden);
    }
  };
  walk(tree, '', {}, false);
  return environments;
}

/** The node at a path of names; what is missing is created in place. */
export function ensureEnvPath(tree: Mapping, names: readonly string[]): Mapping {
  let nodes = tree;
  let node = tree;
  for (const [index, name] of names.entries()) {
    if (index > 0) nodes = ensureMapping(node, 'children');
    node = ensureMapping(nodes, name);
  }
  return node;
}

export function ensureMapping(parent: Mapping, key: string): Mapping {
  const existing = parent.get(key) ?? undefined;
  if (isMapping(existing)) return existing;
  if (existing !== undefined)
    throw new Error(`"${key}" holds a value where an environment file needs a mapping.`);
  const created: Mapping = new Map();
  parent.set(key, created);
  return created;
}

/** A tree as pages edit it: nodes only, each field of the type that it says. */
export function toEnvTree(tree: Mapping): EnvTree {
  return Object.fromEntries(
    envNodes(tree).map(([name, node]) => {
      const { variables, children, displayName, intermediate, ...others } = toRecord(node);
      return [
        name,
        {
          ...others,
          ...(isMapping(node.get('variables')) && { variables: variables as EnvVariables }),
          ...(displayNameOf(node) && { displayName: displayNameOf(node) }),
          ...(typeof intermediate === 'boolean' && { intermediate }),
          ...(isMapping(node.get('children')) && { children: toEnvTree(mappingOf(node, 'children')) }),
        },
      ];
    }),
  );
}

const NODE_FIELDS = ['variables', 'children', 'displayName', 'intermediate'];

/** Distinguishes an environment file from other YAML; an empty file could be anything. */
export function holdsOnlyEnvironments(tree: Mapping): boolean {
  const isEnvironment = (node: unknown) =>
    node === null || (isMapping(node) && [...node.keys()].every((key) => NODE_FIELDS.includes(key)));
  const nodes = [...tree.values()];
  return nodes.some(isMapping) && nodes.every(isEnvironment);
}

/** A name with nothing after it is an empty environment; a plain value is none. */
export function envNodes(tree: Mapping): [string, Mapping][] {
  return [...tree].flatMap(([name, node]): [string, Mapping][] => {
    if (isMapping(node)) return [[name, node]];
    return node === null ? [[name, new Map()]] : [];
  });
}

export function mappingOf(node: Mapping, key: 'variables' | 'children'): Mapping {
  const value = node.get(key);
  return isMapping(value) ? value : new Map();
}

/** One without a value is missing, so that it hides none of its parents' and is told before a request is sent. */
const variablesOf = (node: Mapping): Mapping =>
  new Map([...mappingOf(node, 'variables')].filter(([, value]) => value !== null));

function displayNameOf(node: Mapping): string {
  const value = toPlainValue(node.get('displayName'));
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}
