/*
 * Starts a whole core on a temporary folder and checks through its bridge how plugins are listed,
 * switched, configured and run. The user's files have to be written before the start, which is why
 * `startWith` does both. `core` is shared by the helpers and the clean-up, so a test that restarts
 * has to assign the new instance to it. Core parts load in the background, and tests poll for
 * their channels or results.
 */
import { mkdir, mkdtemp, readdir, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { restartTestCore, startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;
afterEach(() => {
  // Real timers return before the core closes, so that closing can't hang on a faked timeout.
  vi.useRealTimers();
  return core.close();
});

const inUserData = (name: string) => join(core.folder, 'user-data', name);

async function startWith(userFiles: Record<string, string>): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-core-'));
  for (const [name, text] of Object.entries(userFiles)) {
    const path = join(folder, 'user-data', name);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, text);
  }
  core = await startTestCore({ folder });
}

/**
 * `/moved` is stale on purpose: the plugin must be found by its id. Some path has to be there, as
 * a record without one is listed without its files being read.
 */
const installed = (ids: string[], enabled = true) =>
  JSON.stringify(ids.map((id) => ({ id, type: 'community', name: id, enabled, installedPath: '/moved' })));

const startWithCoreParts = (parts: Record<string, string>, enabled = true) =>
  startWith({
    'plugins/community/installed.json': installed(Object.keys(parts), enabled),
    ...Object.fromEntries(
      Object.entries(parts).map(([id, code]) => [`plugins/community/${id}/main-process.js`, code]),
    ),
  });

/**
 * Narrowed to the test's own plugins, in case the core reports on others too.
 */
const resultsOf = async (...ids: string[]) =>
  (await core.bridge.coreExtensions.getMainProcessResults()).filter(({ id }) => ids.includes(id));
const recordOf = async (id: string) =>
  (await core.bridge.extensions.getAll()).find((record) => record.id === id);
/**
 * Any rejection reads as "no handler", that of a handler which throws included, so the handlers in
 * these tests just return a value.
 */
const ask = (channel: string) => core.bridge.ipc.invoke(channel).catch(() => 'no handler');

it('lists plugins from the folders of an earlier version, where they lie now', async () => {
  await startWith({
    'extensions/installed.json': installed(['old', '../outside', 'pelmor-rest-api']),
    'extensions/old/manifest.json': '{ "permissions": ["events"] }',
    'extensions/old/main.js': 'import a from"react";export default a',
  });
  // Of the three ids, `../outside` is no plain name and `pelmor-rest-api` belongs to a core
  // plugin, which leaves `old`.
  const community = (await core.bridge.extensions.getAll()).filter(({ type }) => type === 'community');
  const folder = inUserData('plugins/community/old');
  expect(community).toMatchObject([{ id: 'old', installedPath: folder, permissions: ['events'] }]);
  const { readPluginFile } = core.bridge.coreExtensions;
  expect(await readPluginFile(join(folder, 'main.js'))).toContain('from"./__pelmor_shim_react__.js"');
  // The path below climbs from `old` over `community` and `plugins` to this very file. As it
  // exists, null means that reading was refused and not that nothing was found.
  await writeFile(inUserData('secret.txt'), 'secret');
  expect(await readPluginFile(`${folder}/../../../secret.txt`)).toBeNull();
});

it('remembers which plugins are disabled, and keeps the one that every request needs', async () => {
  // The cached bundle can be empty, since the list only asks whether it exists. Its version is
  // high so that it goes before a shipped one.
  await startWith({
    'plugins/community/installed.json': installed(['theirs']),
    'plugins/core/manifest.json': '{ "plugins": { "pelmor-rest-api": { "version": "9.0.0" } } }',
    'plugins/core/pelmor-rest-api/9.0.0.js': '',
  });
  const { setEnabled } = core.bridge.extensions;
  expect(await recordOf('pelmor-rest-api')).toMatchObject({ enabled: true, version: '9.0.0' });
  // The two choices end up in different files, one for core and one for community plugins, and the
  // restart below has to read both.
  await Promise.all([setEnabled('pelmor-rest-api', false), setEnabled('theirs', false)]);
  await expect(setEnabled('pelmor-request-blocks', false)).rejects.toThrow("can't be disabled");
  await expect(setEnabled('unknown', true)).rejects.toThrow('extension not found');
  core = await restartTestCore(core);
  expect([await recordOf('pelmor-rest-api'), await recordOf('theirs')]).toMatchObject([
    { enabled: false },
    { enabled: false },
  ]);
});

it('stores the first setting of an installation', async () => {
  // Without files to write, not even the user data folder is made beforehand.
  await startWith({});
  await core.bridge.pluginSettings.set('mine', 'a', 1);
  expect(await core.bridge.pluginSettings.get('mine', 'a')).toBe(1);
});

it('keeps the settings of a plugin, and sets an unreadable file aside', async () => {
  await startWith({ 'plugin-settings/mine.json': '{ "token": "abc", ' });
  const settings = core.bridge.pluginSettings;
  // Listens before the first change, so that its event can't be missed.
  const changed = core.next('pluginSettings:changed');
  // Started together without waiting in between: if two of them read the same old content, one
  // change would be lost. In order, they leave only `b`.
  await Promise.all([
    settings.set('mine', 'a', 1),
    settings.set('mine', 'b', [2]),
    settings.delete('mine', 'a'),
  ]);
  expect(await changed).toEqual(['mine', 'a', 1]);
  expect(await settings.getAll('mine')).toEqual({ b: [2] });
  // Plain objects inherit `constructor`, so a bare lookup would return a function for a setting
  // that nobody stored.
  expect(await settings.get('mine', 'constructor')).toBeUndefined();
  const aside = (await readdir(inUserData('plugin-settings'))).find((name) => name.includes('broken'));
  // The cut-off file keeps its text under another name, so the token in it isn't lost.
  expect(await readFile(inUserData(`plugin-settings/${aside}`), 'utf8')).toContain('abc');
  await expect(settings.set('../settings', 'a', 1)).rejects.toThrow('is no id of a plugin');
});

it('loads core parts of both forms, and leaves nothing of those that fail', async () => {
  // `throws` registers a channel before it fails, to show that the channel is removed again.
  // `plain` exports an object where a function is needed. `classy` gets its context through
  // `_setContext` and spells its hook `onLoad`.
  await startWithCoreParts({
    throws: `module.exports = (c) => ({ onload() { c.ipc.handle('ping', () => 1); throw new Error('Broken'); } });`,
    plain: 'module.exports = { default: {} };',
    classy: `exports.default = () => ({
      _setContext(c) { this.c = c; },
      onLoad() { this.c.ipc.handle('ping', () => this.c.metadata.name); },
    });`,
  });
  await expect
    .poll(() => resultsOf('throws', 'plain', 'classy'))
    .toMatchObject([
      { error: 'Broken' },
      { error: 'module has no callable default export' },
      { success: true },
    ]);
  expect([await ask('ext:throws:ping'), await ask('ext:classy:ping')]).toEqual(['no handler', 'classy']);
});

// Node caches modules of both forms, so loading the same path again could simply answer with the
// old code.
it.each([
  ['CommonJS', 'module.exports ='],
  ['an ES module', 'import "node:crypto"; export default'],
])('runs the new code of a changed core part that is %s', async (_, start) => {
  const part = (answer: string) =>
    `${start} ({ ipc }) => ({ onload() { ipc.handle('ping', () => '${answer}'); } });`;
  await startWithCoreParts({ mine: part('first') });
  await expect.poll(() => ask('ext:mine:ping')).toBe('first');
  await writeFile(inUserData('plugins/community/mine/main-process.js'), part('second'));
  // Switching the plugin off and on is what makes the core load the changed file.
  await core.bridge.extensions.setEnabled('mine', false);
  await core.bridge.extensions.setEnabled('mine', true);
  await expect.poll(() => ask('ext:mine:ping')).toBe('second');
});

/**
 * Its onload stays pending until `go` is called. An answer to `ping` shows that it has begun,
 * which lets a test act in the middle of it.
 */
const WAITS = `module.exports = (c) => ({
  onload: () => new Promise((go) => { c.ipc.handle('ping', () => 'loading'); c.ipc.handle('go', () => go()); }),
});`;

it('unloads a core part that was disabled during its onload', async () => {
  await startWithCoreParts({ slow: WAITS });
  await expect.poll(() => ask('ext:slow:ping')).toBe('loading');
  await core.bridge.extensions.setEnabled('slow', false);
  // Lets the onload finish if `go` is still registered; if it is gone, `ask` swallows the
  // rejection. Either way `ping` must not remain.
  await ask('ext:slow:go');
  await expect.poll(() => ask('ext:slow:ping')).toBe('no handler');
});

it('gives up on an onload after ten seconds', async () => {
  // Starts disabled, so that the fake timers are in place before the time limit of the onload
  // begins to run.
  await startWithCoreParts({ slow: WAITS }, false);
  // Only `setTimeout` is faked, and it still moves along with real time, so that other waits don't
  // stall.
  vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true });
  await core.bridge.extensions.setEnabled('slow', true);
  await expect.poll(() => ask('ext:slow:ping')).toBe('loading');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await resultsOf('slow')).toMatchObject([{ error: 'The plugin did not load within 10 seconds.' }]);
  expect(await ask('ext:slow:ping')).toBe('no handler');
});
