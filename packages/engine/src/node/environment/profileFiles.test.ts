import { chmod, stat, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryProject } from '../testing/temporaryProject';
import { createProfile, deleteProfile, renameProfile } from './changeProfiles';
import { ensureEnvPath, ensureMapping } from './envTree';
import {
  changeYamlTrees,
  listProfiles,
  loadProfileEnvironments,
  readYamlTrees,
  saveYamlTrees,
} from './profileFiles';

const load = async (files: Record<string, string>) => {
  const { root } = await temporaryProject(files);
  const { data, displayNames } = await loadProfileEnvironments(root);
  return { data: [...data], displayNames: Object.fromEntries(displayNames) };
};

test('children inherit variables and the hidden flag, and private values win', async () => {
  const environments = await load({
    '.pelmor/env-public.yaml': `
base:
  intermediate: true
  variables: { host: one, level: 1, only: public }
  children:
    hidden:
      variables: { level: 2 }
    eu:
      intermediate: false
      displayName: Europe
      variables: { level: 2 }
      children: { west: { variables: { zone: 10 } } }
`,
    '.pelmor/env-private.yaml': `
base:
  variables: { host: secret }
later: { displayName: "", variables: { token: t } }
`,
  });
  expect(environments).toEqual({
    data: [
      ['base.eu', { host: 'secret', level: 2, only: 'public' }],
      ['base.eu.west', { host: 'secret', level: 2, only: 'public', zone: 10 }],
      ['later', { token: 't' }],
    ],
    displayNames: { 'base.eu': 'Europe' },
  });
});

test('a value may be another variable, also without quotes', async () => {
  const { data } = await load({
    '.pelmor/env-public.yaml': 'dev: { variables: { a: {{ b }}, c: { d: 1 } } }',
  });
  expect(data).toEqual([['dev', { a: '{{ b }}', c: { d: 1 } }]]);
  const { root } = await temporaryProject({
    '.pelmor/env-public.yaml': 'dev:\n  variables:\n    a: {{b}}/c',
  });
  expect((await loadProfileEnvironments(root)).problems).toMatchObject([
    { message: expect.stringContaining('needs quotes at line 3'), line: 3 },
  ]);
});

test('names without a value are missing, and take nothing away from the public half or a parent', async () => {
  const { data } = await load({
    '.pelmor/env-public.yaml':
      'dev: { variables: { a: 1, b: } }\nprod: { variables: { a: 2, c: }, children: { eu: { variables: { a: } } } }',
    '.pelmor/env-private.yaml': 'dev:\n  variables:\n    a:\nprod:\n  variables:\n    # a: 3',
  });
  expect(data).toEqual([
    ['dev', { a: 1 }],
    ['prod', { a: 2 }],
    ['prod.eu', { a: 2 }],
  ]);
});

test('merge keys bring the values of other environments, below their own', async () => {
  const { data } = await load({
    '.pelmor/env-public.yaml':
      'dev: { variables: &shared { a: 1, b: 1 } }\nprod: { variables: { <<: *shared, b: 2 } }',
  });
  expect(data).toEqual([
    ['dev', { a: 1, b: 1 }],
    ['prod', { a: 1, b: 2 }],
  ]);
});

test('numbers keep the text that they were written with, and names keep their order', async () => {
  const project = await temporaryProject({
    '.pelmor/env-public.yaml':
      'v2:\n  variables: {pin: 0123, id: 12345678901234567890, version: 1.10, port: 80}\n300: {}\n1.10: {}\n200: {}\nlast: {}',
  });
  const before = await loadProfileEnvironments(project.root);
  expect([...before.data.keys()]).toEqual(['v2', '300', '1.10', '200', 'last']);
  expect(before.data.get('v2')).toEqual({
    pin: '0123',
    id: '12345678901234567890',
    version: '1.10',
    port: 80,
  });

  const trees = await readYamlTrees(project.root);
  await saveYamlTrees(project.root, undefined, { ...trees.public, 100: {} }, trees.private);
  const after = await loadProfileEnvironments(project.root);
  expect([...after.data]).toEqual([...before.data, ['100', {}]]);
});

test('a change of one environment leaves those that share its values by an alias as they are', async () => {
  const project = await temporaryProject({
    '.pelmor/env-public.yaml':
      'dev: { variables: &shared { host: dev, list: [1] } }\nlive: { variables: *shared }',
  });
  await changeYamlTrees(project.root, undefined, (trees) => {
    ensureMapping(ensureEnvPath(trees.public, ['dev']), 'variables').set('host', 'changed');
    return trees;
  });
  expect([...(await loadProfileEnvironments(project.root)).data]).toEqual([
    ['dev', { host: 'changed', list: [1] }],
    ['live', { host: 'dev', list: [1] }],
  ]);
});

test('saving writes both halves in full and takes over the copies of earlier versions', async () => {
  const project = await temporaryProject({
    'env-public.yaml': 'old: {}',
    'env-private.yaml': 'plain: value # mine',
    'env-beta-public.yaml': 'kept: {}',
  });
  expect((await loadProfileEnvironments(project.root)).profileFile).toBe('env-public.yaml');
  const text = 'a "quoted"\nline: #1 '.repeat(10);
  await saveYamlTrees(
    project.root,
    undefined,
    { dev: { displayName: 'Dev', variables: { text, on: 'yes', count: 2, gone: undefined }, children: {} } },
    {},
  );
  expect(await project.list()).toEqual([
    '.pelmor/env-private.yaml',
    '.pelmor/env-public.yaml',
    'env-beta-public.yaml',
  ]);
  expect(await project.read('.pelmor/env-public.yaml')).toBe(
    `dev:\n  displayName: "Dev"\n  variables:\n    text: ${JSON.stringify(text)}\n    on: "yes"\n    count: 2\n  children: {}\n`,
  );
  // It never was an environment, so the editor could not send it back.
  expect(await project.read('.pelmor/env-private.yaml')).toBe('plain: "value" # mine\n');
  await saveYamlTrees(project.root, 'empty', {}, {});
  expect(await project.read('.pelmor/env-empty-private.yaml')).toBe('{}\n');
});

const conflict = '    token: s3cret\n<<<<<<< HEAD\n    a: 1\n=======\n    a: 2\n>>>>>>> theirs';
test.each([
  ['.pelmor/env-private.yaml', 'dev:\n  variables:\n    token: "s3cret\n    other: 1', 4, "can't be read"],
  ['env-private.yaml', '- token: s3cret', 1, "can't be read"],
  ['env-private.yaml', 'dev:\n  token: *s3cret', 2, "can't be read: A value that begins with * needs quotes"],
  ['env-private.yaml', 'dev:\n  token: >s3cret', 2, "can't be read: A value that begins with > needs quotes"],
  ['env-private.yaml', 'dev:\n  token: "\\s3cret"', 2, "can't be read: Invalid escape sequence"],
  ['.pelmor/env-private.yaml', `dev:\n  variables:\n${conflict}`, 4, 'has merge conflicts, from line 4'],
])('a file that can not be read, %s, is reported and never saved over', async (name, text, line, reason) => {
  const project = await temporaryProject({ '.pelmor/env-public.yaml': 'dev: {}', [name]: text });
  const { problems } = await readYamlTrees(project.root);
  expect(problems).toEqual([
    {
      path: project.path(name),
      message: expect.stringContaining(`${name} ${reason}`),
      line,
      column: expect.any(Number),
    },
  ]);
  expect(problems?.[0]?.message).not.toContain('s3cret');

  const saving = saveYamlTrees(project.root, undefined, { changed: {} }, {});
  await expect(saving).rejects.toThrow(`line ${line}`);
  expect(await project.read(name)).toBe(text);
  expect(await project.read('.pelmor/env-public.yaml')).toBe('dev: {}');
});

test.skipIf(process.platform === 'win32')(
  'only its owner may read a private file once it is written',
  async () => {
    const project = await temporaryProject({ '.pelmor/env-private.yaml': '{}' });
    const modeOf = async (name: string) => (await stat(project.path(`.pelmor/${name}.yaml`))).mode & 0o777;
    await chmod(project.path('.pelmor/env-private.yaml'), 0o644);
    const secret = { dev: { variables: { token: 's3cret' } } };
    for (const profile of ['default', 'beta']) await saveYamlTrees(project.root, profile, {}, secret);
    await createProfile(project.root, 'gamma');
    const names = ['env-private', 'env-beta-private', 'env-gamma-private'];
    expect(await Promise.all(names.map(modeOf))).toEqual([0o600, 0o600, 0o600]);
    expect(await modeOf('env-public')).not.toBe(0o600);
  },
);

test('when one half can not be written, the other stays as it was', async () => {
  const project = await temporaryProject({
    '.pelmor/env-public.yaml': 'dev: {}',
    '.pelmor/env-private.yaml/': '',
  });
  await expect(saveYamlTrees(project.root, undefined, { changed: {} }, {})).rejects.toThrow();
  expect(await project.read('.pelmor/env-public.yaml')).toBe('dev: {}');
});

test('changes at the same time all land', async () => {
  const project = await temporaryProject();
  const names = Array.from({ length: 10 }, (_, index) => `v${index}`);
  await Promise.all(
    names.map((name) =>
      changeYamlTrees(project.root, 'beta', (trees) => {
        ensureMapping(ensureEnvPath(trees.public, ['a', 'b']), 'variables').set(name, name);
        return trees;
      }),
    ),
  );
  const { data } = await loadProfileEnvironments(project.root, 'beta');
  expect(Object.keys(data.get('a.b') ?? {}).sort()).toEqual(names);
});

test('profiles are listed, created, renamed and deleted with all their files', async () => {
  const project = await temporaryProject({
    '.pelmor/env-beta-public.yaml': 'beta: {}',
    'env-old-private.yaml': 'old: {}',
    'env-default-public.yaml': '',
    'env-Upper-public.yaml': '',
  });
  const { root } = project;
  expect(await listProfiles(root)).toEqual(['default', 'beta', 'old']);

  await createProfile(root, 'beta');
  await createProfile(root, 'old');
  expect(await project.read('.pelmor/env-beta-public.yaml')).toBe('beta: {}');
  expect([...(await loadProfileEnvironments(root, 'old')).data.keys()]).toEqual(['old']);

  await expect(renameProfile(root, 'beta', 'old')).rejects.toThrow('already a profile "old"');
  await renameProfile(root, 'old', 'new');
  expect([...(await loadProfileEnvironments(root, 'new')).data.keys()]).toEqual(['old']);
  await deleteProfile(root, 'beta');
  expect(await listProfiles(root)).toEqual(['default', 'new']);
  await expect(saveYamlTrees(root, '../../x', {}, {})).rejects.toThrow("isn't the name of a profile");
});

test('a link that leads out of the project makes no new file there', async () => {
  const project = await temporaryProject({
    'inner/.pelmor/a': '',
    'inner/env-public.yaml': 'dev: {variables: {a: $(date)}}',
  });
  const inner = project.path('inner');
  await symlink('../../.bash_login', join(inner, '.pelmor/env-public.yaml'));
  await expect(changeYamlTrees(inner, undefined, (trees) => trees)).rejects.toThrow('leads out');
  await expect(project.read('.bash_login')).rejects.toThrow('ENOENT');
});
