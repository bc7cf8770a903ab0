/*
 * Exercises the store of captured variables, one JSON file with a section for each environment, on
 * files in temporary projects. A change reads the file, alters one section and writes the whole
 * back, queued behind earlier changes. Unusable content reads as empty sections with a problem,
 * and it is copied only once a change really writes.
 */
import { chmod, stat, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryProject } from '../testing/temporaryProject';
import {
  changeRuntimeVariables,
  GLOBAL_ENV_KEY,
  mergedSection,
  pruneFlatSiblings,
  readRuntimeVariables,
} from './runtimeVariables';

const file = '.pelmor/.process.env.json';

test('a flat file of an earlier version becomes the global section', async () => {
  // Trimming removes the byte-order mark. With no global section and no record among its values,
  // the file counts as flat.
  const project = await temporaryProject({ [file]: '\uFEFF{"token": "t"}' });
  await changeRuntimeVariables(project.root, 'dev', (variables) => ({ ...variables, id: 1 }));
  expect(await project.read(file)).toBe(
    JSON.stringify({ [GLOBAL_ENV_KEY]: { token: 't' }, dev: { id: 1 } }, null, 2),
  );
  const { sections } = await readRuntimeVariables(project.root);
  expect(mergedSection(sections, 'dev')).toEqual({ token: 't', id: 1 });
  expect(mergedSection(sections, GLOBAL_ENV_KEY)).toEqual({ token: 't' });
  // Sections are looked up among own keys, so a name that each object inherits finds nothing and
  // only the global variables remain.
  expect(mergedSection(sections, 'constructor')).toEqual({ token: 't' });
});

test.skipIf(process.platform === 'win32')(
  'a new file is private, and one that exists keeps its mode',
  async () => {
    const { root } = await temporaryProject({ '.pelmor/other': '' });
    const path = join(root, file);
    await changeRuntimeVariables(root, 'dev', () => ({ token: 'a' }));
    expect((await stat(path)).mode & 0o777).toBe(0o600);
    // Each write asks for 0o600, so a different mode shows whether the existing one is kept.
    await chmod(path, 0o640);
    await changeRuntimeVariables(root, 'dev', () => ({ token: 'b' }));
    expect((await stat(path)).mode & 0o777).toBe(0o640);
  },
);

test('captures that finish together all land, and a stale plain value of the same name goes', async () => {
  // The global section keeps this file from counting as flat, so `n1` and `other` stay plain
  // values beside the sections.
  const project = await temporaryProject({ [file]: '{"__global__": {}, "n1": "stale", "other": "kept"}' });
  // Each change must read what the one before wrote; reading at the same time, the last write
  // would drop the others' numbers.
  await Promise.all(
    [1, 2, 3, 4, 5].map((number) =>
      changeRuntimeVariables(project.root, 'dev', (variables, sections) => {
        pruneFlatSiblings(sections, 'dev', [`n${number}`]);
        return { ...variables, [`n${number}`]: number };
      }),
    ),
  );
  expect(JSON.parse(await project.read(file))).toEqual({
    __global__: {},
    other: 'kept',
    dev: { n1: 1, n2: 2, n3: 3, n4: 4, n5: 5 },
  });
});

test('a file that can not be read counts as empty and is kept as a copy before it is replaced', async () => {
  const broken = '{"dev": {"token": "s3cret"';
  const project = await temporaryProject({ [file]: broken });
  const { sections, problem } = await readRuntimeVariables(project.root);
  expect(sections).toEqual({});
  expect(problem?.message).toBe("The file isn't valid JSON.");

  // A change that gives nothing returns before the copy and the write, so no second file appears.
  expect(await changeRuntimeVariables(project.root, 'dev', () => undefined)).toEqual({});
  expect(await project.list()).toEqual([file]);
  const { keptCopy } = await changeRuntimeVariables(project.root, 'dev', () => ({ a: 1 }));
  expect(await project.read(keptCopy?.slice(project.root.length) ?? '')).toBe(broken);
  expect(JSON.parse(await project.read(file))).toEqual({ dev: { a: 1 } });
});

test('captured values never reach a file outside the project', async () => {
  const project = await temporaryProject({ 'inner/.pelmor/a': '', '.profile': 'echo' });
  const inner = join(project.root, 'inner');
  // Seen from `inner/.pelmor`, the link leads to `.profile` in the outer folder, which is outside
  // the project `inner`.
  await symlink('../../.profile', join(inner, file));
  await expect(changeRuntimeVariables(inner, 'dev', () => ({ a: '$(date)' }))).rejects.toThrow('leads out');
  expect(await project.read('.profile')).toBe('echo');
});

test('nothing is missed where a linked .pelmor folder has no such file', async () => {
  const shared = await temporaryProject({ 'env-public.yaml': '' });
  const project = await temporaryProject({});
  // The folder leads out, but the file is absent, so this must read as empty without a problem.
  await symlink(shared.root, project.path('.pelmor'));
  expect(await readRuntimeVariables(project.root)).toEqual({ sections: {} });
});
