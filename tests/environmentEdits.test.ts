/*
 * Checks what edits to the tree of environments do to the two YAML files, without starting the
 * application. Files are written to a temporary project, loaded into one merged tree, changed by
 * an Edit function, and saved as the difference between the loaded tree (the base) and the changed
 * one. The base matters twice: it tells what the user changed, and it tells whether the files have
 * changed since. Results are compared as parsed YAML with the order of keys, so layout and quoting
 * don't count.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { readYamlTrees, saveEnvEdits } from '@pelmor/engine/node';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { parse } from 'yaml';
import {
  commitEnvRename,
  type EditorTree,
  type EditorVariable,
  mergeEnvTrees,
  newId,
} from '../apps/ui/src/core/environment-editor/editorTree';
import { adoptTree, diffEnvTrees, saveableTree } from '../apps/ui/src/core/environment-editor/treeChanges';

// From the tab's edits to the files, through the very functions of page and core.

let projectPath: string;
const fileOf = (half: string) => join(projectPath, `.pelmor/env-${half}.yaml`);
/**
 * A half that is left out is written as an empty file, so nothing stays from an earlier write.
 */
const write = ([shared, own]: string[]) =>
  Promise.all([writeFile(fileOf('public'), shared ?? ''), writeFile(fileOf('private'), own ?? '')]);
const read = () => Promise.all(['public', 'private'].map((half) => readFile(fileOf(half), 'utf8')));
const load = async () => {
  const trees = await readYamlTrees(projectPath);
  return mergeEnvTrees(trees.public, trees.private);
};
/**
 * Rows that can't be saved yet are settled by saveableTree before the comparison. What comes back
 * is the list of paths in conflict, empty when the edits were saved.
 */
const save = (base: EditorTree, tree: EditorTree, prefer?: 'edits' | 'files') =>
  saveEnvEdits({
    projectPath,
    profile: 'default',
    edits: diffEnvTrees(base, saveableTree(tree, base)),
    prefer,
  });
/** With the order of their keys. */
const meaningOf = (texts: string[]) => texts.map((text) => JSON.stringify(parse(text) ?? {}));

beforeEach(async () => {
  projectPath = await mkdtemp(join(tmpdir(), 'pelmor-environments-'));
  await mkdir(join(projectPath, '.pelmor'));
});
afterEach(() => rm(projectPath, { recursive: true }));

type Edit = (tree: EditorTree) => EditorTree;
/**
 * Variables are looked up by the key they have before the edit, so two keys can be swapped in one
 * step. null removes the row; other changes are laid over it and its id stays.
 */
const set =
  (changes: Record<string, Partial<EditorVariable> | null>): Edit =>
  (tree) =>
    tree.map((node) => ({
      ...node,
      variables: node.variables.flatMap((variable) =>
        changes[variable.key] === null ? [] : { ...variable, ...changes[variable.key] },
      ),
    }));
const add =
  (key: string, value: string): Edit =>
  (tree) =>
    tree.map((node) => ({
      ...node,
      variables: [...node.variables, { id: newId(), key, value, isPrivate: false }],
    }));
/**
 * The dot in the name makes sure that a path such as "a.b.a" is still understood as variable "a"
 * of environment "a.b".
 */
const dev = (variables: string) => `a.b: { variables: { ${variables} } }`;
/**
 * The token is in both files: "default" in the public one and "secret" in the private one, which
 * is the value that the merged tree shows.
 */
const START = [dev('n: 1, list: [x], token: default'), dev('token: secret')];

// Each row gives an edit and the public and private text expected after it. Making the token
// public moves "secret" over the default and leaves the private file empty. In the case of a taken
// key, "list" can't become "token", so it keeps its name, and "n" has to wait for "list" as well;
// both files stay as they were.
test.each<[string, Edit, string[]]>([
  [
    'a value, beside types and a default',
    set({ n: { value: '007' } }),
    [dev('n: "007", list: [x], token: default'), dev('token: secret')],
  ],
  ['a private value', set({ token: { value: 'new' } }), [START[0] ?? '', dev('token: new')]],
  ['to public', set({ token: { isPrivate: false } }), [dev('n: 1, list: [x], token: secret'), '']],
  [
    'to private',
    set({ n: { isPrivate: true } }),
    [dev('list: [x], token: default'), dev('token: secret, n: 1')],
  ],
  ['a deletion', set({ token: null }), [dev('n: 1, list: [x]'), '']],
  [
    'two keys swapped',
    set({ n: { key: 'list' }, list: { key: 'n' } }),
    [dev('list: 1, n: [x], token: default'), dev('token: secret')],
  ],
  ['a key that is blank for now', set({ token: { key: '' } }), START],
  ['a key that is taken, by one that waits', set({ n: { key: 'list' }, list: { key: 'token' } }), START],
  ['a second row of a key', add('n', '2'), START],
  [
    'a renamed environment',
    (tree) => commitEnvRename(tree, tree[0]?.id ?? '', 'c.d'),
    START.map((text) => text.replace('a.b', 'c-d')),
  ],
  ['a deleted environment', () => [], ['', '']],
])('saves %s', async (_name, edit, expected) => {
  await write(START);
  const base = await load();
  expect(await save(base, edit(base))).toEqual([]);
  expect(meaningOf(await read())).toEqual(meaningOf(expected));
});

// The columns after the edit are the public file as changed meanwhile, the expected conflicts, and
// the results when the edits win or the files win. With base a: 1, the edit a: mine and a file
// that now has a: 2, the conflict is a.b.a; the outcome is "mine" or 2.
test.each<[string, Edit, string, string[], string, string]>([
  [
    'another variable',
    set({ a: { value: 'mine' } }),
    dev('a: 1, b: 2'),
    [],
    dev('a: mine, b: 2'),
    dev('a: mine, b: 2'),
  ],
  ['the same variable', set({ a: { value: 'mine' } }), dev('a: 2'), ['a.b.a'], dev('a: mine'), dev('a: 2')],
  [
    'the same new key',
    add('b', 'mine'),
    dev('a: 1, b: 2'),
    ['a.b.b'],
    dev('a: 1, b: mine'),
    dev('a: 1, b: 2'),
  ],
  ['an environment that is deleted here', () => [], dev('a: 1, b: 2'), ['a.b'], '', dev('b: 2')],
  [
    'its environment, by deleting it',
    set({ a: { value: 'mine' } }),
    '{}',
    ['a.b', 'a.b.a'],
    dev('a: mine'),
    '',
  ],
])('when the file has changed %s', async (_name, edit, changed, conflicts, mine, theirs) => {
  await write([dev('a: 1')]);
  const base = await load();
  // Without a preference one conflict holds back the whole save and the file stays as changed.
  // With a preference the save goes through and reports no conflict.
  for (const [prefer, expected] of [
    [undefined, conflicts.length ? changed : mine],
    ['edits', mine],
    ['files', theirs],
  ] as const) {
    // The save of the last round has altered the files, so they are set up again, while the base
    // stays the one loaded first. The comment in the private file must survive word for word, as
    // no edit concerns that file.
    await write([changed, '# kept\n']);
    expect(await save(base, edit(base), prefer)).toEqual(prefer ? [] : conflicts);
    const [shared = '', own] = await read();
    expect([meaningOf([shared]), own]).toEqual([meaningOf([expected]), '# kept\n']);
  }
});

test('trees that arrive keep ids, order and the rows that cannot be saved yet', async () => {
  await write([dev('a: 1, b: 2, c: 3')]);
  const base = await load();
  // "b" loses its key but keeps the value 2, and a row without a key is added. Neither can be
  // saved, so the files know nothing of them.
  const tree = add('', 'typed')(set({ b: { key: '' } })(base));
  await write([dev('new: 4, b: 5, a: 6')]);
  // "a" takes the 6 from the file, "c" is gone with its line, and "new" comes last. The blank row
  // that was "b" keeps 2 and doesn't take the 5.
  const adopted = adoptTree(await load(), { tree, base });
  expect(adopted.tree[0]?.variables.map(({ key, value }) => `${key}=${value}`)).toEqual([
    'a=6',
    '=2',
    '=typed',
    'new=4',
  ]);
  expect(adopted.tree[0]?.variables[0]?.id).toBe(base[0]?.variables[0]?.id);
  // Rows that wait must not count as changes, or the arrival of new files would itself cause a
  // save.
  expect(diffEnvTrees(adopted.base, saveableTree(adopted.tree, adopted.base))).toEqual([]);
});
