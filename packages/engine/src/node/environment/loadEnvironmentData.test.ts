import { symlink } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { temporaryProject } from '../testing/temporaryProject';
import { parseDotenv } from './dotenv';
import { loadEnvironmentData } from './loadEnvironmentData';
import { findNestedEnvDirs, readNestedEnvSources } from './nestedFolders';
import { getRequestEnvironment } from './requestEnvironment';

test('a project without YAML environments has its .env files, each over those it builds on', async () => {
  const { root, path } = await temporaryProject({
    '.env': 'A=1\nB=1',
    '.env.local': 'B=2',
    '.pelmor/.env': 'C=3',
    '.env.d/': '',
  });
  const { data, profileFile } = await loadEnvironmentData(root, null, path('.env.local'));
  expect(Object.fromEntries(data)).toEqual({
    [path('.env')]: { A: '1', B: '1' },
    [path('.env.local')]: { A: '1', B: '2' },
    [path('.pelmor/.env')]: { C: '3' },
  });
  expect(profileFile).toBeUndefined();
  const { variables } = await getRequestEnvironment(root, null, { activeEnv: path('.env.local') });
  expect(variables).toEqual({ A: '1', B: '2' });
});

test('nested folders add their environments under their path, and say what can not be read', async () => {
  const { root, path } = await temporaryProject({
    '.pelmor/env-public.yaml': 'dev: { variables: { a: 0 } }',
    '.env': 'NOT=LISTED',
    '.env.example': 'A=',
    '.env.staging': 'A=2',
    'api/.pelmor/env-public.yaml': 'dev: { variables: { a: 1 } }',
    'api/.pelmor/env-beta-public.yaml': 'dev: { displayName: Development }',
    'docs/v1/.env': 'A=1',
    'bad/.pelmor/env-private.yaml': 'a: "',
  });
  const loaded = await loadEnvironmentData(root);
  expect([...loaded.data.keys()]).toEqual([
    'dev',
    path('.env.staging'),
    'api/dev',
    'api::beta/dev',
    path('docs/v1/.env'),
  ]);
  expect(Object.fromEntries(loaded.displayNames)).toEqual({
    'api/dev': 'dev',
    'api::beta/dev': 'Development (beta)',
  });
  expect(await getRequestEnvironment(root, null, { activeEnv: 'api/dev' })).toEqual({
    variables: { a: 1, NOT: 'LISTED' },
    problems: [],
    outsideFiles: [],
  });
  expect(loaded.sourcePaths?.get('api::beta/dev')).toBe('api');
  expect(loaded.sourceProfiles?.get('api::beta/dev')).toBe('beta');
  expect(loaded.problems.map(({ message }) => message)).toEqual([
    expect.stringContaining("bad/.pelmor/env-private.yaml can't be read"),
  ]);

  const sources = await readNestedEnvSources(root, await findNestedEnvDirs(root));
  expect(sources.map(({ relPath, profile }) => `${relPath} ${profile}`)).toEqual([
    'api default',
    'api beta',
    'bad default',
  ]);
});

test('nested folders are sought to a depth of 8, up to 100 of them', async () => {
  const found = async (...names: string[]) => {
    const project = await temporaryProject(Object.fromEntries(names.map((name) => [name, ''])));
    return (await findNestedEnvDirs(project.root)).map((folder) => folder.slice(project.root.length + 1));
  };
  expect(
    await found(
      '1/2/3/4/5/6/7/8/a.pelm',
      '1/2/3/4/5/6/7/8/9/a.pelm',
      'node_modules/m/.env',
      '.hidden/.env',
      'x/.envrc',
      'y/.env.local',
    ),
  ).toEqual(['y', '1/2/3/4/5/6/7/8']);
  expect(await found(...Array.from({ length: 120 }, (_, index) => `n${index}/.env`))).toHaveLength(100);
});

test("a document's variables: the root's .env, the environment, then the .env of deeper folders", async () => {
  const { root, path } = await temporaryProject({
    '.pelmor/env-public.yaml': 'dev: { variables: { X: env } }',
    '.env': 'X=root\nR=root',
    'top.pelm': '',
    'a/.env': 'X=a',
    'a/b/.env': 'B=b',
    'a/b/deep.pelm': '',
    'c/plain.pelm': '',
  });
  const outside = await temporaryProject({ '.env': 'X=outside', 'other.pelm': '' });
  await symlink(outside.path('.env'), path('c/.env'));
  await symlink(outside.path('other.pelm'), path('link.pelm'));
  const variables = async (document?: string, activeEnv = 'dev') =>
    (await getRequestEnvironment(root, document && path(document), { activeEnv })).variables;

  expect(await variables('top.pelm')).toEqual({ X: 'env', R: 'root' });
  expect(await variables('a/b/deep.pelm')).toEqual({ X: 'a', R: 'root', B: 'b' });
  expect(await variables('c/plain.pelm')).toEqual({ X: 'env', R: 'root' });
  expect(await variables('link.pelm')).toEqual({ X: 'env' });
  expect(await variables('a/b/gone/deleted.pelm')).toEqual({ X: 'a', R: 'root', B: 'b' });
  // The root's `.env` may be that of production.
  expect(await variables('top.pelm', 'gone')).toEqual({});
  // An untitled document.
  expect(await variables()).toEqual({ X: 'env', R: 'root' });
});

test.each([
  [' NAME = a b ', { NAME: 'a b' }],
  ['URL=https://x/?a=b#c', { URL: 'https://x/?a=b#c' }],
  ['A=" b "\r\nB=\'c\'\r\nC="d', { A: ' b ', B: 'c', C: '"d' }],
  ['# A=1\nword\n=x\n\nA=1\nA=2', { A: '2' }],
])('the .env text %j', (text, variables) => {
  expect(parseDotenv(text)).toEqual(variables);
});
