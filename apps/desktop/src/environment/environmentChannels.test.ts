import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { type Bridge, createBridge, type EnvEdit, withScope } from '@pelmor/contract';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';
import { TestRepository } from '../testing/TestRepository';

let core: TestCore;
let env: Bridge['env'];
let project: string;
let count = 0;

beforeAll(async () => {
  core = await startTestCore();
  env = core.bridge.env;
});
afterAll(() => core.close());
beforeEach(async () => {
  project = join(core.folder, `project-${count++}`);
  await mkdir(project);
  const { windowManager } = await import('../windows/windowManager');
  await windowManager.setActiveDirectory(windowManager.getActiveWindowId(), project);
});

const path = (name: string) => join(project, name);
async function write(files: Record<string, string>): Promise<void> {
  for (const [name, text] of Object.entries(files)) {
    await mkdir(dirname(path(name)), { recursive: true });
    await writeFile(path(name), text);
  }
}

test('environments are loaded, chosen and kept for the window', async () => {
  await write({
    '.pelmor/env-public.yaml': '2: { displayName: Two }\n1: { variables: { host: one } }',
    '.pelmor/env-beta-private.yaml': 'dev: { variables: { host: beta } }',
  });
  await env.setActive('1');
  expect(await env.load()).toEqual({
    activeEnv: '1',
    activeProfile: null,
    data: { 1: { host: 'one' }, 2: {} },
    order: ['2', '1'],
    displayNames: { 2: 'Two' },
    profileFile: '.pelmor/env-public.yaml',
  });
  expect(await env.getProfiles()).toEqual(['default', 'beta']);
  expect(await env.getKeys()).toEqual(['host']);

  await env.setActiveProfile('beta');
  expect(await env.load()).toMatchObject({
    activeEnv: null,
    lostEnv: '1',
    activeProfile: 'beta',
    data: { dev: { host: 'beta' } },
  });
  expect(await env.getKeys()).toEqual([]);
  await env.renameProfile('beta', 'gamma');
  expect((await env.load()).activeProfile).toBe('gamma');
  await env.deleteProfile('gamma');
  expect(await env.load()).toMatchObject({ activeEnv: '1', activeProfile: null });
});

const rename = (from?: string, to?: string, children: EnvEdit[] = []) => {
  return { from, to, children, fields: {}, variables: [] };
};

test('the active environment stays active when it or its parent is renamed, and all take along what was captured', async () => {
  await write({
    '.pelmor/env-public.yaml': 'a: { children: { eu: {} } }\nidle: {}',
    'shop/.pelmor/env-public.yaml': 'dev: {}',
    '.pelmor/.process.env.json': '{"a.eu": {"token": "t"}, "shop/dev": {"id": 1}, "idle": {"id": 2}}',
  });
  const save = (folder: string, edit: EnvEdit) =>
    env.saveEdits({ projectPath: folder, profile: 'default', edits: [edit] });
  await env.setActive('a.eu');
  await save(project, rename('a', 'b', [rename('eu', 'us')]));
  expect((await env.load()).activeEnv).toBe('b.us');
  expect(await core.bridge.variables.read('b.us')).toEqual({ token: 't' });
  await env.setActive('shop/dev');
  await save(path('shop'), rename('dev', 'qa'));
  expect((await env.load()).activeEnv).toBe('shop/qa');
  expect(await core.bridge.variables.read('shop/qa')).toEqual({ id: 1 });
  await save(project, rename('idle', 'busy'));
  expect(await core.bridge.variables.read('busy')).toEqual({ id: 2 });
  expect(Object.keys(await captured())).toEqual(['b.us', 'shop/qa', 'busy']);
});

const captured = async () => JSON.parse(await readFile(path('.pelmor/.process.env.json'), 'utf8'));

test('what was captured in an environment is seen in no other of its name', async () => {
  const { variables, request } = core.bridge;
  const both = 'dev: {}\na/b: {}';
  await write({
    '.pelmor/env-public.yaml': both,
    '.pelmor/env-customer-public.yaml': both,
    'shop/.pelmor/env-public.yaml': 'dev: {}',
    '.pelmor/.process.env.json': '{"dev": {"token": "ours"}}',
  });
  const seen = async () => (await request.readVariables()).runtimeVariables;
  for (const name of ['dev', 'a/b', 'shop/dev']) {
    await env.setActive(name);
    await env.setActiveProfile('default');
    await variables.set('token', 'ours');
    await env.setActiveProfile('customer');
    // That of a nested folder is the same one in all profiles of the project.
    const isShared = name === 'shop/dev';
    expect(await seen()).toEqual(isShared ? { token: 'ours' } : {});
    expect(await variables.get('token')).toBe(isShared ? 'ours' : undefined);
    expect(await env.replaceVariables('{{process.token}}')).toBe(isShared ? 'ours' : '{{process.token}}');
    await request.saveVariables({ token: 'theirs' }, (await request.readVariables()).scope);
    expect([await variables.read(name), await seen()]).toEqual([{ token: 'theirs' }, { token: 'theirs' }]);
  }
  expect(await captured()).toEqual({
    dev: { token: 'ours' },
    '::customer/dev': { token: 'theirs' },
    'a/b': { token: 'ours' },
    '::customer/a/b': { token: 'theirs' },
    'shop/dev': { token: 'theirs' },
  });

  const save = (profile: string, ...edits: EnvEdit[]) =>
    env.saveEdits({ projectPath: project, profile, edits });
  await save('customer', rename('dev', 'a/b'), rename('a/b', 'dev'));
  await env.renameProfile('customer', 'client');
  await save('default', rename('dev', 'live'));
  await save('default', rename(undefined, 'dev'));
  await save('default', rename('a/b'));
  expect(await captured()).toEqual({
    live: { token: 'ours' },
    '::client/a/b': { token: 'theirs' },
    '::client/dev': { token: 'theirs' },
    'shop/dev': { token: 'theirs' },
  });
  await env.deleteProfile('client');
  expect(Object.keys(await captured())).toEqual(['live', 'shop/dev']);
  await write({ '.pelmor/.process.env.json': '{"live": {"a": 1}, "new": {"token": "of an earlier one"}}' });
  await save('default', rename(undefined, 'new'));
  expect(await captured()).toEqual({ live: { a: 1 } });
});

test('profile names are checked', async () => {
  await expect(env.createProfile('Beta')).rejects.toThrow(
    'Invalid profile name: "Beta". Must match /^[a-z0-9][a-z0-9-]*$/',
  );
  await env.createProfile('default');
  await env.createProfile('beta');
  await env.createProfile('gamma');
  expect(await env.getProfileFiles()).toEqual({
    default: '.pelmor/env-public.yaml',
    beta: '.pelmor/env-beta-public.yaml',
    gamma: '.pelmor/env-gamma-public.yaml',
  });
  await expect(env.renameProfile('beta', 'default')).rejects.toThrow('Cannot rename to "default"');
  await expect(env.renameProfile('beta', 'gamma')).rejects.toThrow('already a profile "gamma"');
});

test('trees are saved into the project or a folder in it, and nowhere else', async () => {
  const outside = join(core.folder, 'outside');
  await expect(env.saveYamlTrees({ a: {} }, {}, undefined, outside)).rejects.toThrow(
    "isn't a project of this window",
  );
  expect((await env.getYamlTrees()).public).toEqual({});

  await env.saveYamlTrees({ a: {} }, { a: { variables: { key: 's' } } }, 'beta');
  expect(await env.getYamlTrees('beta')).toEqual({
    public: { a: {} },
    private: { a: { variables: { key: 's' } } },
  });
  expect(await readFile(path('.gitignore'), 'utf8')).toContain('**/.pelmor/*');
  await env.saveYamlTrees({ nested: {} }, {}, undefined, path('api'));
  expect(await readFile(path('api/.pelmor/env-public.yaml'), 'utf8')).toBe('nested: {}\n');
});

test('plugins extend the named or the active environment', async () => {
  const token = [{ key: 'token', value: 't' }];
  const file = '.pelmor/env-public.yaml';
  expect(await env.extendEnvs('From a plugin', token)).toEqual([{ file, success: true }]);
  await env.setActive('base.eu');
  await env.extendEnvs('Europe', token);
  await env.extendEnvs('', token, 'My env');
  expect((await env.getYamlTrees()).public).toEqual({
    default: { displayName: 'From a plugin', variables: { token: 't' } },
    base: { children: { eu: { displayName: 'Europe', variables: { token: 't' } } } },
    Myenv: { displayName: 'My env', variables: { token: 't' } },
  });

  await write({ [file]: 'a: "' });
  expect(await env.extendEnvs('', token)).toEqual([
    { file, success: false, error: expect.stringContaining("can't be read") },
  ]);
});

test('references are filled from runtime variables, the environment and plugins', async () => {
  await write({
    '.pelmor/env-public.yaml':
      'dev: { variables: { host: h, vault.own: mine, count: 1.10, key: "{{vault.key}}" } }',
    '.pelmor/.process.env.json':
      '{"__global__": {"id": 12345678901234567890, "a": 1}, "dev": {"a": {"b": 2}}}',
    'api/.env': 'host=api',
    'api/a.pelm': '',
  });
  await env.setActive('dev');
  const asked: string[] = [];
  const { variableProviders } = await import('./variableProviders');
  variableProviders.register('one', 'vault', (key, { activeEnv }) => {
    asked.push(key);
    if (key === 'broken') throw new Error('locked');
    return `${activeEnv}:${key}`;
  });
  const text = '{{ host }} {{count}} {{process.id}} {{process.a}} {{vault.own}} {{vault.a.b}} {{key}}';
  expect(await env.replaceVariables(text, path('api/a.pelm'))).toBe(
    'api 1.10 12345678901234567890 {"b":2} mine dev:a.b dev:key',
  );
  const unknown = '{{$faker.name}} {{ process.none }} {{vault.broken}} {{other.x}} {{none}}';
  expect(await env.replaceVariables(unknown)).toBe(unknown);
  expect(asked).toEqual(['a.b', 'key', 'broken']);
  variableProviders.unregisterExtension('one');
  expect(await env.replaceVariables('{{vault.a}}')).toBe('{{vault.a}}');
});

test('a value that the private half may change is not filled in while that half can not be read', async () => {
  await write({
    '.pelmor/env-public.yaml': 'dev: { variables: { host: public.test } }',
    '.pelmor/env-private.yaml': 'dev: { variables: { host: "local.test } }',
  });
  await env.setActive('dev');
  await expect(env.replaceVariables('https://{{host}}')).rejects.toThrow("env-private.yaml can't be read");
  expect(await env.replaceVariables('{{process.a}}')).toBe('{{process.a}}');
  expect((await env.load()).problems).toHaveLength(1);
});

test('merging keeps what the files hold, loses no merge at the same time, and numbers a new name that is taken', async () => {
  await write({
    '.pelmor/env-public.yaml': 'dev: { displayName: Mine, variables: { host: old, port: 1 } }',
    '.pelmor/env-private.yaml': 'shop: { variables: { token: mine } }',
  });
  const child = { path: ['live'], publicVars: {}, privateVars: { token: 'theirs' } };
  const keys = await Promise.all([
    env.merge([
      { path: ['dev'], displayName: 'Dev', publicVars: { host: 'new' }, privateVars: { key: 'k' } },
    ]),
    env.merge([
      {
        ...child,
        path: ['shop'],
        isNew: true,
        displayName: 'Shop',
        privateVars: {},
        children: [{ ...child, displayName: 'Live' }],
      },
    ]),
  ]);
  expect(keys).toEqual([['dev'], ['shop-2', 'shop-2.live']]);
  const { data, displayNames } = await env.load();
  expect(data).toEqual({
    dev: { host: 'new', port: 1, key: 'k' },
    shop: { token: 'mine' },
    'shop-2': {},
    'shop-2.live': { token: 'theirs' },
  });
  expect(displayNames).toEqual({ dev: 'Mine', 'shop-2': 'Shop 2', 'shop-2.live': 'Live (Shop 2)' });
  expect(await readFile(path('.pelmor/env-public.yaml'), 'utf8')).not.toMatch(/token|key/);
});

const token = { publicVars: {}, privateVars: { token: 't' } };

const first: EnvEdit = { to: 'new', children: [], fields: {}, variables: [] };

test.each<[chosen: string, act: () => Promise<unknown>, variables?: object]>([
  ['.env.staging', () => env.merge([{ path: [], ...token }]), { host: 's', level: '1', token: 't' }],
  ['.env', () => env.merge([{ path: ['shop'], isNew: true, ...token }]), { host: 'p', level: '1' }],
  ['api/.env.local', () => env.merge([{ path: [], ...token }]), { host: 'l', token: 't' }],
  ['', () => env.merge([{ path: [], ...token }])],
  [
    '.env.staging',
    () => env.saveEdits({ projectPath: project, profile: 'default', edits: [first] }),
    { host: 's', level: '1' },
  ],
])('with "%s" chosen, a new environment changes no variable', async (chosen, act, variables) => {
  await write({
    '.env': 'host=p\nlevel=1',
    '.env.staging': 'host=s',
    '.env.example': 'host=e',
    'api/.env.local': 'host=l',
  });
  if (chosen) {
    await write({ '.pelmor/.process.env.json': JSON.stringify({ [path(chosen)]: { captured: 1 } }) });
    await env.setActive(path(chosen));
  }
  await act();
  const { activeEnv, order, data } = await env.load();
  expect(activeEnv).toBe(chosen ? path(chosen) : null);
  expect(data[activeEnv ?? '']).toEqual(variables);
  expect(order).toEqual(expect.arrayContaining([path('.env.staging'), path('api/.env.local')]));
  await write({ '.env': 'host=p\nlevel=2', 'a.pelm': '' });
  const inDocument = await env.replaceVariables('{{host}}{{level}}', path('a.pelm'));
  expect(inDocument).toBe({ '.env.staging': 's2', 'api/.env.local': 'l2' }[chosen] ?? 'p2');
  expect(await core.bridge.variables.read(activeEnv ?? '')).toEqual(chosen ? { captured: 1 } : {});
});

const mergeSecrets = (privateVars: Record<string, string>) =>
  env.merge([{ path: [], publicVars: {}, privateVars }]);

test('a chosen .env file keeps what it holds, and gives back the values that it takes', async () => {
  await write({ '.env': 'host=p', '.env.staging': '# Staging\r\nhost=s' });
  await env.setActive(path('.env.staging'));
  const values = { quote: `it's "5"`, quoted: `'a'`, hash: ' a #b ', shell: '$HOME \\n `x` =', empty: '' };
  await Promise.all(Object.entries(values).map(([name, value]) => mergeSecrets({ [name]: value })));
  expect((await env.load()).data[path('.env.staging')]).toEqual({ host: 's', ...values });
  const text = await readFile(path('.env.staging'), 'utf8');
  expect(text).toMatch(/^# Staging\r\nhost=s\r\n(\w+='.*'\r\n){5}$/);
  for (const [name, value] of Object.entries({ key: 'a\nhost=evil', '#a': 'b', 'a=b': 'c' }))
    await expect(mergeSecrets({ [name]: value })).rejects.toThrow("doesn't fit");
  expect(await readFile(path('.env.staging'), 'utf8')).toBe(text);
});

test('a secret goes into a .env file only if no commit takes it along', async () => {
  await write({ '.env.staging': 'host=s\n' });
  await env.setActive(path('.env.staging'));
  const repository = TestRepository.create(project);
  await expect(mergeSecrets({ token: 't' })).rejects.toThrow('.env.staging goes into commits');
  repository.git('add', '.env.staging');
  repository.write({ '.gitignore': '.env*\n' });
  await expect(mergeSecrets({ token: 't' })).rejects.toThrow('.env.staging goes into commits');
  repository.git('rm', '-q', '--cached', '.env.staging');
  await mergeSecrets({ token: 't' });
  expect(repository.read('.env.staging')).toBe("host=s\ntoken='t'\n");
});

test('a missing environment neither gives nor takes values', async () => {
  await write({ '.env': 'host=production', '.pelmor/env-public.yaml': 'dev: {}' });
  await env.setActive('staging');
  expect(await env.load()).toMatchObject({ activeEnv: null, lostEnv: 'staging' });
  const isMissing = '"staging" is missing. Choose the environment to use instead.';
  expect((await core.bridge.request.sendSecure({ url: 'http://{{host}}' })).error).toContain(isMissing);
  expect((await core.bridge.request.readVariables()).missing).toContain(isMissing);
  await expect(mergeSecrets({ token: 't' })).rejects.toThrow(isMissing);
  await env.setActive('');
  expect(await env.replaceVariables('{{host}}')).toBe('production');
});

test('without its public file, a profile gives way to "default", whose environments wait to be chosen', async () => {
  const theirs = { '.pelmor/env-client-public.yaml': 'dev: { variables: { host: theirs } }' };
  const left = { '.pelmor/env-client-private.yaml': 'dev: { variables: { token: mine } }' };
  await write({ '.pelmor/env-public.yaml': 'dev: { variables: { host: ours } }', ...theirs, ...left });
  await env.setActiveProfile('client');
  await env.setActive('dev');
  const removeTheirs = () => rm(path('.pelmor/env-client-public.yaml'));
  await removeTheirs();
  const shown = { activeEnv: null, lostEnv: '::client/dev', activeProfile: null, order: ['dev'] };
  expect(await env.load()).toMatchObject(shown);
  await expect(mergeSecrets({ token: 't' })).rejects.toThrow('"dev (client)" is missing');
  const scope = { project, activeEnv: shown.lostEnv, activeProfile: null };
  const page = createBridge(withScope(core.window.page.connection, () => scope));
  expect(await page.env.replaceVariables('{{host}}')).toBe('{{host}}');

  // With another branch, say.
  await write(theirs);
  expect(await env.replaceVariables('{{host}}')).toBe('theirs');
  await removeTheirs();
  await page.env.setActive('dev');
  await write(theirs);
  expect(await env.replaceVariables('{{host}}')).toBe('ours');

  // What is left of it can be chosen.
  await removeTheirs();
  await env.setActiveProfile('client');
  expect(await env.replaceVariables('{{token}}')).toBe('mine');
});
