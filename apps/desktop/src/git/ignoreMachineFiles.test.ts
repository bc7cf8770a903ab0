import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { withPelmorRules } from '@pelmor/engine/node';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';
import { TestRepository } from '../testing/TestRepository';

let core: TestCore;
beforeAll(async () => {
  core = await startTestCore();
});
afterAll(() => core.close());

const SHARED = ['.pelmor/env-public.yaml', 'a.pelm'];
const create = (name: string) => TestRepository.create(join(core.folder, name));

/** The same as `git add -A` in a terminal, at the moment when a text is being saved. */
async function addAllAfterLogin(project: string): Promise<string[]> {
  const folder = new TestRepository(project);
  await core.bridge.state.setActiveProject(project);
  await core.bridge.variables.set('token', 'secret');
  folder.write({ [`.pelmor-${crypto.randomUUID()}.tmp`]: 'secret' });
  folder.write(Object.fromEntries(SHARED.map((name) => [name, 'shared'])));
  expect(folder.read('.pelmor/.process.env.json')).toContain('secret');
  // The rules come with the project's watcher, once for each clone.
  const listNew = () => folder.git('ls-files', '--others', '--exclude-standard');
  await expect.poll(listNew, { timeout: 10_000 }).not.toContain('.tmp');
  folder.git('add', '-A', '.');
  return folder
    .git('ls-files')
    .split('\n')
    .filter((name) => name !== '.gitignore');
}

test.each([
  ['no rules', null, false],
  ['rules of Windows without a last line end', '*.log\r\ndist', false],
  ['our own rules', withPelmorRules('*.log\n'), false],
  ['rules that take in everything with a dot', '.*\n!.*\n!.pelmor/**\n', true],
])(
  'captured tokens and temporary files stay out of a folder in a repository with %s',
  async (name, rules, isNeeded) => {
    const repository = create(name);
    if (rules !== null) repository.commit('first', { '.gitignore': rules });
    repository.write({ 'api/a.pelm': '', 'web/a.pelm': '' });
    for (const project of ['api', 'web']) {
      expect(await addAllAfterLogin(join(repository.folder, project))).toEqual(SHARED);
      expect(existsSync(join(repository.folder, project, '.gitignore'))).toBe(isNeeded);
    }
    expect(repository.git('diff', '--name-only')).toBe('');
  },
);

test('they stay out of a worktree, a submodule, and a repository that is made later', async () => {
  const library = create('library');
  library.commit('first', { 'a.pelm': '' });
  const main = create('main');
  main.git('-c', 'protocol.file.allow=always', 'submodule', 'add', '-q', library.folder, 'lib');
  main.commit('first', { 'api/a.pelm': '' });
  main.git('worktree', 'add', '-q', '../tree');
  expect(await addAllAfterLogin(join(core.folder, 'tree/api'))).toEqual(SHARED);
  expect(await addAllAfterLogin(join(main.folder, 'lib'))).toEqual(SHARED);

  const folder = new TestRepository(join(core.folder, 'later'));
  folder.write({ 'api/a.pelm': '' });
  await core.bridge.state.setActiveProject(join(folder.folder, 'api'));
  await core.bridge.variables.set('token', 'secret');
  folder.git('init', '-q');
  folder.git('add', '-A');
  expect(folder.git('ls-files').split('\n')).toEqual(['api/a.pelm']);
});

test('a token that was committed is no longer tracked', async () => {
  const repository = create('tracked');
  repository.commit('first', { 'api/a.pelm': '', 'api/.pelmor/.process.env.json': '{}' });
  expect(await addAllAfterLogin(join(repository.folder, 'api'))).toEqual(SHARED);
});
