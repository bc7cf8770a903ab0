/*
 * Carries edits of environments into a profile's public and private YAML trees, which are walked
 * in step as a pair. On each level, `applyEnvEdits` first deletes, then renames, then fills in
 * contents through `applyToNode`, which calls it again for the children. A variable's edit brings
 * the state it started from; where the trees hold something else, the dotted name is noted as a
 * conflict and `prefer` decides. Without a preference the edits still run to the end, so that the
 * caller gets the conflicts together.
 */
import { isDeepStrictEqual } from 'node:util';
import type { EnvEdit, EnvEditsToSave, EnvVariableState } from '@pelmor/contract';
import { ensureMapping } from './envTree';
import { isMapping, type Mapping, toPlainValue } from './envYaml';
import { changeYamlTrees, type TreePair } from './profileFiles';

/** Notes a conflict, and says whether the edit is carried out even so. */
type OnConflict = (name: string) => boolean;

/**
 * The order matters: `stateOf` searches from the end, so that a private value wins over a public
 * one.
 */
const bothOf = (halves: TreePair): Mapping[] => [halves.public, halves.private];
const descend = (halves: TreePair, key: string): TreePair => ({
  public: ensureMapping(halves.public, key),
  private: ensureMapping(halves.private, key),
});

/**
 * Refilled in place, because the parent tree holds this very mapping; the entries' order becomes
 * the order of keys.
 */
function replaceEntries(mapping: Mapping, entries: [string, unknown][]): void {
  mapping.clear();
  for (const [key, value] of entries) mapping.set(key, value);
}

/** All at once and in place, so that two names can be swapped. A new name takes the place of an entry that has it. */
function renameKeys(mapping: Mapping, names: Map<string, string>): void {
  // Only names whose source is in this half count. With `a` to `b`, an old `b` is dropped if `a`
  // is here and stays if not; in a swap both are sources, so both are kept.
  const taken = new Set([...names].flatMap(([from, to]) => (mapping.has(from) ? to : [])));
  const kept = [...mapping].filter(([key]) => names.has(key) || !taken.has(key));
  replaceEntries(
    mapping,
    kept.map(([key, value]) => [names.get(key) ?? key, value]),
  );
}

function applyVariables(variables: TreePair, edits: EnvEdit['variables'], onConflict: OnConflict): void {
  const stateOf = (key: string): EnvVariableState | undefined => {
    const halves = bothOf(variables).filter((mapping) => mapping.has(key));
    // A null in the private half doesn't hide a public value; if all are null, the private one
    // counts.
    const half = halves.findLast((mapping) => mapping.get(key) !== null) ?? halves.at(-1);
    return half && { key, value: toPlainValue(half.get(key)), isPrivate: half === variables.private };
  };
  // Names that some edit starts from may be taken over, as in a swap, without counting as
  // overwritten.
  const vacated = new Set(edits.map(({ before }) => before?.key));
  const accepted = edits.filter(({ before, after }) => {
    // The files may also hold the edit's result already. A deletion has no `after`, so a variable
    // that is already gone is no conflict.
    const isExpected = (found?: EnvVariableState) =>
      [before, after].some((state) => isDeepStrictEqual(found, state));
    if (before && !isExpected(stateOf(before.key))) return onConflict(before.key);
    const overwritten = after && !vacated.has(after.key) && stateOf(after.key);
    return !overwritten || isExpected(overwritten) || onConflict(overwritten.key);
  });

  // A public value below a private one is the team's default: it goes only with its variable, or its privacy.
  const renamed = new Map<string, string>();
  for (const { before, after } of accepted) {
    if (!before) continue;
    // For a deletion the left side is undefined and differs from either boolean, so deletions and
    // changes of privacy share this branch.
    if (after?.isPrivate !== before.isPrivate) for (const half of bothOf(variables)) half.delete(before.key);
    else if (after.key !== before.key) renamed.set(before.key, after.key);
  }
  if (renamed.size > 0) for (const half of bothOf(variables)) renameKeys(half, renamed);
  for (const { after } of accepted) {
    if (!after) continue;
    // A private entry left behind would hide the new public value.
    if (!after.isPrivate) variables.private.delete(after.key);
    variables[after.isPrivate ? 'private' : 'public'].set(after.key, after.value);
  }
}

function applyToNode(siblings: TreePair, name: string, edit: EnvEdit, onConflict: OnConflict): void {
  // Has to be read before `descend`, which ensures the name in both halves.
  const wasPublic = siblings.public.has(name);
  const node = descend(siblings, name);
  const inside: OnConflict = (inner) => onConflict(`${name}.${inner}`);
  applyVariables(descend(node, 'variables'), edit.variables, inside);
  applyEnvEdits(descend(node, 'children'), edit.children, inside);
  for (const field of ['displayName', 'intermediate'] as const) {
    // Undefined leaves the field alone and null removes it; a value goes to the public half, and
    // the private entry goes in either case.
    const value = edit.fields[field];
    if (value === undefined) continue;
    node.private.delete(field);
    if (value === null) node.public.delete(field);
    else node.public.set(field, value);
  }
  for (const half of bothOf(node)) {
    for (const [key, value] of half) if (isMapping(value) && value.size === 0) half.delete(key);
  }
  // An empty environment stands in the public file; one with only private values need not.
  if (node.private.size === 0) siblings.private.delete(name);
  else if (node.public.size === 0 && !wasPublic) siblings.public.delete(name);
}

function holdsAnything(siblings: Mapping, name: string): boolean {
  const node = siblings.get(name);
  return isMapping(node) && (node.has('variables') || node.has('children'));
}

function applyEnvEdits(siblings: TreePair, edits: EnvEdit[], onConflict: OnConflict): void {
  const exists = (name: string) => bothOf(siblings).some((half) => half.has(name));
  // Deletions come first, so that a rename or a new environment can use the freed name.
  for (const edit of edits) {
    const { from, to } = edit;
    if (to !== undefined || from === undefined || !exists(from)) continue;
    applyToNode(siblings, from, edit, onConflict);
    // What is left in it now has come from elsewhere since.
    const isLeft = bothOf(siblings).some((half) => holdsAnything(half, from));
    if (!isLeft || onConflict(from)) for (const half of bothOf(siblings)) half.delete(from);
  }

  // An environment that has vanished from the files is a conflict; if carried out even so, it is
  // made anew under `to`.
  const kept = edits.filter(
    ({ from, to }) => to !== undefined && (from === undefined || exists(from) || onConflict(from)),
  );
  const renamed = new Map<string, string>();
  for (const { from, to = '' } of kept) if (from !== undefined && from !== to) renamed.set(from, to);
  const taken = [...renamed.values()].find((name) => exists(name) && !renamed.has(name));
  if (taken !== undefined)
    throw new Error(`The files have an environment "${taken}" by now. Choose another name.`);
  if (renamed.size > 0) for (const half of bothOf(siblings)) renameKeys(half, renamed);

  for (const edit of kept) {
    const { to: name = '', after } = edit;
    // Read before `applyToNode` creates the environment, since only a new one is moved to its
    // place.
    const isNew = !exists(name);
    applyToNode(siblings, name, edit, onConflict);
    for (const half of bothOf(siblings)) {
      if (!isNew || after === undefined || !half.has(after) || !half.has(name)) continue;
      const others = [...half].filter(([key]) => key !== name);
      // With `dev, prod` and `after` being `dev`, the index is 0 + 1, which gives `dev`, the new
      // one, `prod`.
      replaceEntries(
        half,
        others.toSpliced(others.findIndex(([key]) => key === after) + 1, 0, [name, half.get(name)]),
      );
    }
  }
}

/**
 * A type of its own lets the catch below tell conflicts from real failures, which are thrown on.
 */
class Conflicting extends Error {}

/** Changes in a profile's files only what the user changed, so that what git or another window brought stays. */
export async function saveEnvEdits({
  projectPath,
  profile,
  edits,
  prefer,
}: EnvEditsToSave): Promise<string[]> {
  const conflicts = new Set<string>();
  try {
    await changeYamlTrees(projectPath, profile, (trees) => {
      applyEnvEdits(trees, edits, (name) => {
        conflicts.add(name);
        // True also without a preference, so the run goes on and gathers further conflicts before
        // it is given up.
        return prefer !== 'files';
      });
      if (conflicts.size > 0 && !prefer) throw new Conflicting();
      return trees;
    });
    return [];
  } catch (failure) {
    if (failure instanceof Conflicting) return [...conflicts];
    throw failure;
  }
}
