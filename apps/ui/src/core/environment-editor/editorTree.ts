import type { EnvTree, EnvTreeNode, EnvVariableState } from '@pelmor/contract';
import { valueToText } from '@pelmor/engine';

// The public and the private tree of a profile as one. Nodes and variables are addressed by ids that outlive a change
// of their names, so a name may hold dots. Every function leaves its arguments as they are.

export interface EditorVariable extends EnvVariableState {
  id: string;
}

export interface EditorEnvNode {
  id: string;
  name: string;
  displayName?: string;
  /** True hides it from the picker; without the flag it follows its parent. */
  intermediate?: boolean;
  variables: EditorVariable[];
  children: EditorEnvNode[];
}
export type EditorTree = EditorEnvNode[];

let ids = 0;
export const newId = (): string => `id-${++ids}`;

export const valueText = (value: unknown): string => valueToText(value ?? '');

function mergeEnvNode(name: string, shared: EnvTreeNode = {}, own: EnvTreeNode = {}): EditorEnvNode {
  const variables = new Map<string, EditorVariable>();
  for (const half of [shared, own]) {
    for (const [key, value] of Object.entries(half.variables ?? {})) {
      if (value !== null || !variables.has(key))
        variables.set(key, { id: newId(), key, value, isPrivate: half === own });
    }
  }
  return {
    id: newId(),
    name,
    displayName: shared.displayName || own.displayName,
    intermediate: shared.intermediate ?? own.intermediate,
    variables: [...variables.values()],
    children: mergeEnvTrees(shared.children, own.children),
  };
}

export function mergeEnvTrees(publicTree: EnvTree = {}, privateTree: EnvTree = {}): EditorTree {
  const [shared, own] = [new Map(Object.entries(publicTree)), new Map(Object.entries(privateTree))];
  return [...new Set([...shared.keys(), ...own.keys()])].map((name) =>
    mergeEnvNode(name, shared.get(name), own.get(name)),
  );
}

export interface EnvRow {
  node: EditorEnvNode;
  /** From the top down to its parent. */
  ancestors: EditorEnvNode[];
  /** The dotted name by which it is chosen for requests. */
  path: string;
  hidden: boolean;
  isHiddenByAncestor: boolean;
}

/** Depth first, a parent before its children. */
export function buildEnvTreeRows(tree: EditorTree, parent?: EnvRow): EnvRow[] {
  return tree.flatMap((node) => {
    const isHiddenByAncestor = parent?.hidden ?? false;
    const row = {
      node,
      ancestors: parent ? [...parent.ancestors, parent.node] : [],
      path: parent ? `${parent.path}.${node.name}` : node.name,
      hidden: node.intermediate ?? isHiddenByAncestor,
      isHiddenByAncestor,
    };
    return [row, ...buildEnvTreeRows(node.children, row)];
  });
}

/** Puts any number of nodes in the place of the one with an id. What isn't on the way there stays the same object. */
export function replaceEnvNode(
  tree: EditorTree,
  id: string,
  replace: (node: EditorEnvNode, siblings: EditorTree) => EditorEnvNode | EditorEnvNode[],
): EditorTree {
  const replaced = tree.flatMap((node) => {
    if (node.id === id) return replace(node, tree);
    const children = replaceEnvNode(node.children, id, replace);
    return children === node.children ? node : { ...node, children };
  });
  return replaced.length === tree.length && replaced.every((node, index) => node === tree[index])
    ? tree
    : replaced;
}

export function uniqueEnvName(siblings: EditorTree, base = 'environment'): string {
  let name = base;
  for (let number = 1; siblings.some((node) => node.name === name); number++) name = `${base}-${number}`;
  return name;
}

export const withFreshIds = (node: EditorEnvNode): EditorEnvNode => ({
  ...node,
  id: newId(),
  variables: node.variables.map((variable) => ({ ...variable, id: newId() })),
  children: node.children.map(withFreshIds),
});

/** An empty name gives up a new environment, and leaves the name of one with content. */
export const commitEnvRename = (tree: EditorTree, id: string, typed: string): EditorTree =>
  replaceEnvNode(tree, id, (node, siblings) => {
    if (typed.trim() === node.name) return node;
    const name = typed.trim().replaceAll('.', '-');
    if (!name) return node.variables.length + node.children.length === 0 ? [] : node;
    return {
      ...node,
      name: uniqueEnvName(
        siblings.filter((sibling) => sibling !== node),
        name,
      ),
    };
  });

const stripIntermediateFlags = (tree: EditorTree): EditorTree =>
  tree.map((node) => ({
    ...node,
    intermediate: node.intermediate || undefined,
    children: stripIntermediateFlags(node.children),
  }));

/** A node that follows its parent comes to differ from it, and one that differs follows it again. */
export const toggleEnvHidden = (tree: EditorTree, { node, hidden, isHiddenByAncestor }: EnvRow): EditorTree =>
  replaceEnvNode(tree, node.id, (found) => ({
    ...found,
    intermediate: hidden === isHiddenByAncestor ? !hidden : undefined,
    children: stripIntermediateFlags(found.children),
  }));

export type InheritedVariable = EditorVariable & { fromPath: string };

export function inheritedVariables({ node, ancestors }: EnvRow): InheritedVariable[] {
  const inherited = new Map<string, InheritedVariable>();
  for (const { name, variables } of ancestors) {
    for (const variable of variables)
      if (variable.key.trim() && variable.value !== null)
        inherited.set(variable.key, { ...variable, fromPath: name });
  }
  // One without a value takes that of its parent.
  for (const { key, value } of node.variables) if (value !== null) inherited.delete(key);
  return [...inherited.values()];
}
