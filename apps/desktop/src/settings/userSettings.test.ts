/*
 * Follows the settings from the bridge to the file and back, with a new core for each test.
 * Restarts show what survives on disk and what is only in memory. A test that plants its own file
 * closes the core first, keeping the folder, and then restarts, because the file is read at the
 * start and written again right after.
 */
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { defaultSettings } from '@pelmor/contract';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { restartTestCore, startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;
/**
 * Works out the path at each call, since `core` is replaced by a restart.
 */
const userData = (name: string) => join(core.folder, 'user-data', name);
const proxy = { id: 'p1', name: 'Office', host: 'proxy.test', port: 8080, auth: true, username: 'ann' };

beforeEach(async () => {
  core = await startTestCore();
});
afterEach(() => core.close());

test('a proxy password is kept, but never in the settings file', async () => {
  // Listens before the change is made, or the event could pass unheard.
  const changed = core.next('settings:changed');
  await core.bridge.userSettings.set({ proxy: { proxies: [{ ...proxy, password: 'sesame-7' }] } });
  expect((await changed)[0]).toMatchObject({ proxy: { proxies: [{ password: 'sesame-7' }] } });
  expect(await readFile(userData('settings.json'), 'utf8')).not.toContain('sesame-7');

  core = await restartTestCore(core);
  expect((await core.bridge.userSettings.get()).proxy?.proxies).toEqual([{ ...proxy, password: 'sesame-7' }]);
});

test('a password that a locked keyring hides is there again once it is open', async () => {
  await core.bridge.userSettings.set({ proxy: { proxies: [{ ...proxy, password: 'sesame-7' }] } });
  // With the keyring locked the password can't be revealed, so the entry comes back with its
  // protected form instead.
  core = await restartTestCore(core, { keyringIsLocked: true });
  const { proxies = [] } = (await core.bridge.userSettings.get()).proxy ?? {};
  expect(proxies[0]).not.toHaveProperty('password');
  // Sends the entries back as they were read, apart from the port. An entry without `password`
  // keeps its protected form, which the next start can reveal.
  await core.bridge.userSettings.set({
    proxy: { proxies: proxies.map((entry) => ({ ...entry, port: 81 })) },
  });

  core = await restartTestCore(core);
  expect((await core.bridge.userSettings.get()).proxy?.proxies).toEqual([
    { ...proxy, port: 81, password: 'sesame-7' },
  ]);
});

test('changes are merged in turn, lists replaced, keys without a value removed', async () => {
  await core.bridge.userSettings.set({
    proxy: { activeProxyId: 'p1', proxies: [proxy, { ...proxy, id: 'p2' }] },
  });
  // Sent together on purpose: the second change has to build on the result of the first, or one of
  // them would be lost.
  await Promise.all([
    core.bridge.userSettings.set({ proxy: { proxies: [proxy], activeProxyId: undefined } }),
    core.bridge.userSettings.set({ appearance: { font_size: 18 }, history: { retention_days: 500 } }),
  ]);
  const settings = await core.bridge.userSettings.get();
  // `enabled` comes from the defaults, and `activeProxyId` is gone because its new value was
  // undefined.
  expect(settings.proxy).toEqual({ enabled: false, proxies: [proxy] });
  expect(settings.appearance).toMatchObject({ font_size: 18, ui_font_size: 13 });
  // 500 days are cut down to the upper limit of 90.
  expect(settings.history?.retention_days).toBe(90);
});

test('the projects folder may be written as below the home folder', async () => {
  const { files, userSettings } = core.bridge;
  await userSettings.set({ projects: { default_directory: '~/work' } });
  expect(await files.createProjectDirectory('shop')).toBe(join(core.folder, 'home/work/shop'));
});

test('a settings file that does not parse is set aside, not written over', async () => {
  await core.close({ keep: true });
  // The comma before the closing brace makes this invalid JSON.
  await writeFile(userData('settings.json'), '{ "appearance": { "theme": "mine", }');
  core = await restartTestCore(core);
  expect((await core.bridge.userSettings.get()).appearance.theme).toBe('cursor-dark');
  const aside = (await readdir(userData('.'))).find((name) => name.startsWith('settings.json.broken-'));
  expect(await readFile(userData(aside ?? ''), 'utf8')).toContain('"mine"');
});

test('the shipped defaults are those of the table of settings', async () => {
  // The defaults exist twice, as a shipped file and as a table in code, and this keeps the two
  // equal.
  const shipped = await readFile(new URL('../../default.settings.json', import.meta.url), 'utf8');
  expect(JSON.parse(shipped)).toEqual(defaultSettings);
});

test('the core reads a default for a value that cannot be used, and leaves it in the file', async () => {
  await core.close({ keep: true });
  const requests = { timeout: '60 s', follow_redirects: 'yes' };
  await writeFile(userData('settings.json'), JSON.stringify({ requests }));
  core = await restartTestCore(core);
  const { getUserSettings } = await import('./userSettings');
  // Neither "60 s" nor "yes" is of the right kind, so the defaults stand in for them.
  expect(getUserSettings().requests).toMatchObject({ timeout: 300, follow_redirects: true });
  await core.bridge.userSettings.set({ appearance: { font_size: 15 } });
  // An unrelated change rewrites the whole file, and the unusable values have to come through it
  // as they were typed.
  expect(JSON.parse(await readFile(userData('settings.json'), 'utf8'))).toMatchObject({ requests });
});

test('a settings file with values of the wrong kind leaves the application usable', async () => {
  await core.close({ keep: true });
  // The first two entries aren't objects and are dropped. The other two stay, although a number
  // stands where text belongs.
  const proxies = [null, 'none', { ...proxy, password: 7 }, { ...proxy, protected_password: 7 }];
  const edited = { appearance: null, editor: 'wide', startup: [], proxy: { proxies }, own: 1 };
  await writeFile(userData('settings.json'), JSON.stringify(edited));
  core = await restartTestCore(core);
  const changed = await core.bridge.userSettings.set({ appearance: { font_size: 15 } });
  // `editor` and `startup` aren't sections in the file and give way to the defaults, while `own`,
  // which the defaults don't know, is kept.
  expect(changed).toMatchObject({
    appearance: { theme: 'cursor-dark', font_size: 15 },
    editor: { auto_save_delay: 5 },
    startup: { restore_windows: 'all' },
    proxy: { proxies: [{ id: 'p1' }, { id: 'p1' }] },
    own: 1,
  });
});
