import type { EnvEdit, EnvVariableState } from '@pelmor/contract';
import { stringifyExactJson } from '@pelmor/engine';
import { type EditorEnvNode, type EditorTree, type EditorVariable, valueText } from './editorTree';

// `base` is the tree as the files held it when the edits began, with the same ids as the edited one.

const byId = <Item extends { id: string }>(items: Item[] = []) =>
  new Map(items.map((item) => [item.id, item]));

/** The ids of rows that can't be saved yet: their key is blank, or another row has it. The files keep what they have. */
export function heldVariables(variables: EditorVariable[], base: EditorVariable[] = []): Set<string> {
  const before = byId(base);
  const held = new Set(variables.filter(({ key }) => !key.trim()).map(({ id }) => id));
  const keepsKey = ({ id, key }: EditorVariable) => held.has(id) || before.get(id)?.key === key;
  for (;;) {
    const taken = new Set(variables.filter(keepsKey).map(({ id }) => before.get(id)?.key));
    const second = variables.find(
      (variable) => !keepsKey(variable) && taken.size === taken.add(variable.key).size,
    );
    if (!second) return held;
    // It keeps its old key then, which may be what another row wanted.
    held.add(second.id);
  }
}

/** The tree as a save leaves the files. */
export function saveableTree(tree: EditorTree, base: EditorTree = []): EditorTree {
  const nodes = byId(base);
  return tree.map((node) => {
    const before = nodes.get(node.id);
    if (before === node) return node;
    const [held, old] = [heldVariables(node.variables, before?.variables), byId(before?.variables)];
    const variables = node.variables.flatMap((variable) =>
      held.has(variable.id) ? (old.get(variable.id) ?? []) : variable,
    );
    return { ...node, variables, children: saveableTree(node.children, before?.children) };
  });
}

/** The environments with a row that was typed into and can't be saved yet. */
export function unfinishedEnvironments(tree: EditorTree, base: EditorTree = []): string[] {
  const nodes = byId(base);
  return tree.flatMap((node) => {
    const before = nodes.get(node.id);
    if (before === node) return [];
    const [held, old] = [heldVariables(node.variables, before?.variables), byId(before?.variables)];
    const isTyped = ({ key, value }: EditorVariable) => key.trim() !== '' || valueText(value) !== '';
    const isUnfinished = node.variables.some(
      (variable) => held.has(variable.id) && isTyped(variable) && !isSame(variable, old.get(variable.id)),
    );
    return [...(isUnfinished ? [node.name] : []), ...unfinishedEnvironments(node.children, before?.children)];
  });
}

const stateOf = (variable?: EditorVariable): EnvVariableState | undefined =>
  variable && { key: variable.key, value: variable.value, isPrivate: variable.isPrivate };

const isSame = (one?: EditorVariable, other?: EditorVariable): boolean =>
  one === other || stringifyExactJson(stateOf(one)) === stringifyExactJson(stateOf(other));

/** Each item with its counterpart, the deleted ones first. */
function pairs<Item extends { id: string }>(
  base: Item[] = [],
  edited: Item[] = [],
): [Item | undefined, Item | undefined][] {
  const [before, after] = [byId(base), byId(edited)];
  const deleted = base.filter(({ id }) => !after.has(id));
  return [...deleted, ...edited].map(({ id }) => [before.get(id), after.get(id)]);
}

export function diffEnvTrees(base?: EditorTree, edited: EditorTree = []): EnvEdit[] {
  return pairs(base, edited).flatMap(([before, after]): EnvEdit | [] => {
    if (before === after) return [];
    const variables = pairs(before?.variables, after?.variables)
      .filter(([one, other]) => !isSame(one, other))
      .map(([one, other]) => ({ before: stateOf(one), after: stateOf(other) }));
    const changed = (['displayName', 'intermediate'] as const).filter(
      (field) => after && before?.[field] !== after[field],
    );
    const children = diffEnvTrees(before?.children, after?.children);
    if (before?.name === after?.name && variables.length + changed.length + children.length === 0) return [];
    const fields = Object.fromEntries(changed.map((field) => [field, after?.[field] ?? null]));
    const previous = after && !before ? edited[edited.indexOf(after) - 1] : undefined;
    return { from: before?.name, to: after?.name, after: previous?.name, fields, variables, children };
  });
}

export interface TreeAndBase {
  tree: EditorTree;
  base: EditorTree;
}

function adoptVariables(arrived: EditorVariable[], shown: EditorVariable[], base: EditorVariable[]) {
  const fresh = new Map(arrived.map((variable) => [variable.key, variable]));
  const [held, before] = [heldVariables(shown, base), byId(base)];
  const result = { tree: [] as EditorVariable[], base: [] as EditorVariable[] };
  for (const row of shown) {
    const old = before.get(row.id);
    const found = old && fresh.get(old.key);
    const now = found && (isSame(found, old) ? old : { ...found, id: row.id });
    if (now) result.base.push(now);
    if (now) fresh.delete(now.key);
    if (held.has(row.id)) result.tree.push(row);
    else if (now) result.tree.push(now);
  }
  return { tree: [...result.tree, ...fresh.values()], base: [...result.base, ...fresh.values()] };
}

/**
 * Takes over the trees that the files hold now, when all that can be saved is. Rows keep their ids and their order, and
 * with them focus and selection; those that can't be saved yet stay as typed.
 */
export function adoptTree(arrived: EditorTree, shown: TreeAndBase): TreeAndBase {
  const fresh = new Map(arrived.map((node) => [node.name, node]));
  const before = byId(shown.base);
  const adopted = shown.tree.flatMap((node): { tree: EditorEnvNode; base: EditorEnvNode }[] => {
    const found = fresh.get(node.name);
    if (!found) return [];
    fresh.delete(node.name);
    const old = before.get(node.id);
    const variables = adoptVariables(found.variables, node.variables, old?.variables ?? []);
    const children = adoptTree(found.children, { tree: node.children, base: old?.children ?? [] });
    const of = (side: keyof TreeAndBase) => ({
      ...found,
      id: node.id,
      variables: variables[side],
      children: children[side],
    });
    const isWhole =
      variables.tree.length === variables.base.length &&
      variables.tree.every((row, index) => row === variables.base[index]);
    const base = of('base');
    // One object for both lets every later comparison pass it over.
    return [
      {
        base,
        tree:
          isWhole && children.tree.every((child, index) => child === children.base[index])
            ? base
            : of('tree'),
      },
    ];
  });
  const of = (side: keyof TreeAndBase) => [...adopted.map((both) => both[side]), ...fresh.values()];
  return { tree: of('tree'), base: of('base') };
}
