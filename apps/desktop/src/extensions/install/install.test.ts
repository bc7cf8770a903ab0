/*
 * Runs the install, update, uninstall and seeding of plugins through a started core, with a
 * release server in place of the real one. The tests act through `core.bridge` and then compare
 * three things that must agree: the files on disk, the plugin's record and the version its core
 * part answers with. `server` and `core` are shared variables. The server is new for each test,
 * while the test starts the core itself, since some need files or variables in place first. A
 * restart has to be assigned back to `core`, as `afterEach` closes the one it finds there.
 */
import { cp, mkdir, mkdtemp, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { ReleaseServer } from '../../testing/ReleaseServer';
import { restartTestCore, startTestCore, type TestCore } from '../../testing/startTestCore';

let server: ReleaseServer;
let core: TestCore;

// The variables are set before a test starts its core, so the core already finds the addresses of
// this server.
beforeEach(async () => {
  server = await ReleaseServer.start();
  for (const [name, value] of Object.entries(server.environment)) vi.stubEnv(name, value);
});
afterEach(() => {
  vi.unstubAllEnvs();
  server.close();
  return core.close();
});

const inPlugins = (name: string) => join(core.folder, 'user-data/plugins', name);
const recordOf = async (id: string) =>
  (await core.bridge.extensions.getAll()).find((record) => record.id === id);
/**
 * Polls, because a part may start or stop a little after the call that caused it has returned. A
 * rejected call counts as `none`, so that answer means that nobody handles the channel.
 */
const expectCorePart = (id: string, answer: string) =>
  expect
    .poll(() => core.bridge.ipc.invoke(`ext:${id}:version`).catch(() => 'none'), { timeout: 5000 })
    .toBe(answer);

/**
 * The part registers plain `version`, and the tests ask for `ext:<id>:version`, so the same source
 * serves any id.
 */
const corePart = (version: string) =>
  `module.exports = (c) => ({ onload: () => c.ipc.handle('version', () => '${version}') });`;
/**
 * Both parts carry the version, so a mix of two releases would show.
 */
const filesOf = (id: string, version: string) => ({
  [`${id}.js`]: `export default '${version}'`,
  [`${id}-main.cjs`]: corePart(version),
});
const soap = (version: string) =>
  ({ id: 'soap', type: 'community', name: 'soap', repo: 'acme/soap', version }) as const;

/**
 * Leaves 1.0.0 installed and its core part answering. The skill and the runner part are there so
 * that a later update has something to leave behind.
 */
async function startWithSoap(): Promise<void> {
  core = await startTestCore();
  server.publish(soap('1.0.0'), { ...filesOf('soap', '1.0.0'), 'skill.md': 'Guide', 'runner.js': 'run' });
  await core.bridge.extensions.install(soap('1.0.0'));
  await expectCorePart('soap', '1.0.0');
}

it('updates a plugin whole, and keeps it listed after its removal', async () => {
  await startWithSoap();
  expect(await readFile(inPlugins('community/soap/runner.js'), 'utf8')).toBe('run');
  // This release has neither core part, runner nor skill, so whatever is left of 1.0.0 would show
  // in the folder.
  server.publish(soap('2.0.0'), { 'main.js': 'import "react"' });
  await core.bridge.coreExtensions.fetchRegistry();
  expect(await recordOf('soap')).toMatchObject({ version: '1.0.0', latestVersion: '2.0.0' });
  await core.bridge.extensions.update('soap');
  // The folder is swapped, not merged: `main-process.js`, `runner.js` and `skill.md` of 1.0.0 are
  // gone. The shim comes from the `react` import of the new page part.
  expect((await readdir(inPlugins('community/soap'))).sort()).toEqual([
    '__pelmor_shim_react__.js',
    'main.js',
    'manifest.json',
  ]);
  await expectCorePart('soap', 'none');

  // No registry fetch is needed before the update, which refreshes the registry itself and refuses
  // the version before any download.
  server.publish({ ...soap('3.0.0'), pelmorVersion: '>=99' }, {});
  await expect(core.bridge.extensions.update('soap')).rejects.toThrow('v3.0.0 requires Pelmor >=99');
  expect(await recordOf('soap')).toMatchObject({ version: '2.0.0', incompatibleLatestVersion: '3.0.0' });
  await core.bridge.extensions.uninstall('soap');
  core = await restartTestCore(core);
  // The record outlives the plugin's folder and the restart, but as one that is switched off.
  expect(await recordOf('soap')).toMatchObject({ enabled: false, repo: 'acme/soap' });
  expect(await readdir(inPlugins('community'))).toEqual(['installed.json']);
});

it('uninstalls a plugin for the command line too, and nothing else there', async () => {
  await startWithSoap();
  // The desktop application never installed `signer`, so uninstalling it there must leave the
  // command line's copy alone.
  const ids = ['soap', 'pelmor-rest-api', 'signer'];
  const runner = join(core.folder, 'home/.pelmor');
  for (const id of ids) await mkdir(join(runner, 'extensions', id), { recursive: true });
  const installedPlugins = Object.fromEntries(ids.map((id) => [id, { name: id, enabled: true }]));
  await writeFile(join(runner, 'plugins.json'), JSON.stringify({ installedPlugins }));
  await core.bridge.extensions.uninstall('signer');
  await core.bridge.extensions.uninstall('soap');
  await core.bridge.extensions.uninstall('pelmor-rest-api');
  // `forgetRunnerPart` sets a removed id to undefined, which JSON leaves out, so the key itself is
  // gone from the file.
  expect(JSON.parse(await readFile(join(runner, 'plugins.json'), 'utf8'))).toEqual({
    installedPlugins: { signer: { name: 'signer', enabled: true } },
  });
  expect(await readdir(join(runner, 'extensions'))).toEqual(['signer']);
});

it('gives the reason of every failed update, and the old version goes on', async () => {
  await startWithSoap();
  const [record, part] = ['/repos/acme/soap/releases/tags/v2.0.0', '/files/soap/2.0.0/soap-main.cjs'];
  const { answers } = server;
  // Each key is a piece of the expected message, and its function breaks one thing. The aborted
  // download, for example, promises 99 bytes and ends after one, and the endless redirect points
  // to its own path.
  const faults: Record<string, () => unknown> = {
    "soap-main.cjs v2.0.0 doesn't match the digest": () => answers.set(part, 'other code'),
    'has no digest': () => answers.set(record, String(answers.get(record)).replaceAll('digest', 'other')),
    'of the plugin "rest", not of "soap"': () =>
      server.publish(soap('2.0.0'), { 'manifest.json': '{"id":"rest"}' }),
    'soap-main.cjs: aborted': () =>
      answers.set(part, (response) =>
        response.writeHead(200, { 'Content-Length': 99 }).write('x', () => response.destroy()),
      ),
    'Too many redirects': () =>
      answers.set(part, (response) => response.writeHead(302, { Location: part }).end()),
    'GitHub API rate limit exceeded': () =>
      answers.set(record, (response) =>
        response.writeHead(403).end('{"message":"API rate limit exceeded for you"}'),
      ),
    'Release not found (HTTP 404)': () => answers.delete(record),
    'unsupported bare imports: left-pad': () =>
      server.publish(soap('2.0.0'), { 'main.js': 'import "left-pad"' }),
    'The plugin registry could not be read: HTTP 404': () => answers.delete('/registry'),
  };
  // Publishing again in each round repairs what the last fault broke in the release, so that a
  // message can only come from the fault of its own round.
  for (const [reason, breakRelease] of Object.entries(faults)) {
    server.publish(soap('2.0.0'), filesOf('soap', '2.0.0'));
    breakRelease();
    await expect(core.bridge.extensions.update('soap')).rejects.toThrow(reason);
  }
  // After nine failed updates the record, the files and the running part must all still be those
  // of 1.0.0, with 2.0.0 merely on offer.
  expect(await recordOf('soap')).toMatchObject({ version: '1.0.0', latestVersion: '2.0.0' });
  // The release calls this file `soap.js`; an installed plugin always has it as `main.js`.
  expect(await readFile(inPlugins('community/soap/main.js'), 'utf8')).toContain('1.0.0');
  await expectCorePart('soap', '1.0.0');
});

it('takes no id that leads to another folder or to one of our plugins', async () => {
  core = await startTestCore();
  const { extensions, coreExtensions } = core.bridge;
  // The first two lead out of the folder. The third has no path in it, but it is the name of the
  // list that lies beside the plugin folders.
  for (const id of ['../x', '..', 'installed.json']) {
    const attempts = [
      extensions.install({ ...soap('1.0.0'), id }),
      extensions.uninstallCore(id),
      extensions.fetchManifest(id, ''),
      extensions.fetchChangelog(id, ''),
      coreExtensions.deleteCache(id),
      coreExtensions.getChangelog(id),
    ];
    // The attempts are already running here. Waiting for them one by one would leave a later
    // rejection without a handler for a while.
    await Promise.all(attempts.map((attempt) => expect(attempt).rejects.toThrow('is no id of a plugin')));
  }
  // A core id is a proper name, so it passes the check above and has to be refused for its owner.
  await expect(extensions.install({ ...soap('1.0.0'), id: 'pelmor-rest-api' })).rejects.toThrow(
    'conflicts with a core',
  );
  await expect(extensions.uninstall('pelmor-request-blocks')).rejects.toThrow("can't be uninstalled");
});

// The last column is the version that must be running after the restart. Without a plan the staged
// files are thrown away, and with one the swap is finished.
it.each([
  ['while it staged the files', false, '1.0.0'],
  ['between the two renames', true, '2.0.0'],
])('an update that was killed %s leaves a whole plugin', async (_when, wasPlanned, version) => {
  await startWithSoap();
  // Builds by hand what a killed `replacePlugin` leaves behind. Only the core part is changed to
  // 2.0.0, which is enough to tell which of the two folders is live.
  const stage = inPlugins('staging/killed');
  await cp(inPlugins('community/soap'), join(stage, 'new'), { recursive: true });
  await writeFile(join(stage, 'new/main-process.js'), corePart('2.0.0'));
  // With the plan written and the old folder moved to `old`, the plugin has no folder at all until
  // the next start moves `new` into place.
  if (wasPlanned) {
    await writeFile(
      join(stage, 'plan.json'),
      JSON.stringify({ record: { ...(await recordOf('soap')), version } }),
    );
    await rename(inPlugins('community/soap'), join(stage, 'old'));
  }
  core = await restartTestCore(core);
  await expectCorePart('soap', version);
  // The stage has to be gone in both cases, or the following start would take it up again.
  expect([(await recordOf('soap'))?.version, await readdir(inPlugins('staging'))]).toEqual([version, []]);
});

it('installs from a zip file, and says what is wrong with one', async () => {
  core = await startTestCore();
  // The files are stored uncompressed so that `damage` finds their text in the archive. Latin-1
  // turns each byte into one character and back, so nothing else changes on the way.
  async function install(files: Record<string, string>, damage = (bytes: string) => bytes) {
    const zip = new ZipFile();
    for (const [name, text] of Object.entries(files))
      zip.addBuffer(Buffer.from(text), name, { compress: false });
    zip.end();
    const path = join(core.folder, 'plugin.zip');
    await writeFile(path, damage((await buffer(zip.outputStream)).toString('latin1')), 'latin1');
    core.shell.chosenPaths.push([path]);
    return core.bridge.extensions.installFromZip();
  }
  const manifest = (id: string) => JSON.stringify({ id, name: 'Soap', version: '1.0.0' });
  // `README.md` lies beside the folder `p` and doesn't count as a second one. The core part is
  // found by its ending, even in a subfolder.
  const good = {
    'README.md': '',
    'p/manifest.json': manifest('soap'),
    'p/main.js': 'one',
    'p/dist/x-main.js': corePart('zip'),
    'p/soap-runner.js': 'for the command line',
  };
  expect((await install(good)).extension).toMatchObject({
    author: 'Unknown',
    enabled: true,
    mainProcess: true,
  });
  // Cutting 30 bytes takes away the closing record of the archive, which is 22 bytes long.
  // Changing `one` to `two` keeps every size, so only the checksum can tell.
  for (const [reason, files, damage] of [
    ['may be corrupted', good, (bytes: string) => bytes.slice(0, -30)],
    ['may be corrupted', good, (bytes: string) => bytes.replace('one', 'two')],
    ['inside a single folder', { ...good, 'q/other': '' }],
    ['is not valid JSON', { 'manifest.json': '{' }],
    ['must contain id, name, and version', { 'manifest.json': '{"id":"soap"}' }],
    ['soap.js (or main.js) not found in zip', { 'manifest.json': manifest('soap') }],
    [
      "The plugin \"Soap\" can't be installed. Its page part has a syntax error in line 3, column 9: Unexpected token ';'.",
      { ...good, 'p/main.js': 'export default () => {\n  one({\n    two ;\n};' },
    ],
    ['"../x" is no id', { ...good, 'p/manifest.json': manifest('../x') }],
    ['conflicts with a core extension', { ...good, 'p/manifest.json': manifest('pelmor-rest-api') }],
  ] as const)
    await expect(install(files, damage)).rejects.toThrow(reason);
  // None of the failed installs above may have touched the plugin from the good archive.
  await expectCorePart('soap', 'zip');
  expect(await readFile(inPlugins('community/soap/runner.js'), 'utf8')).toBe('for the command line');
  await core.bridge.extensions.uninstall('soap');
  // Nothing was published in this test, so unlike a plugin of the registry this one isn't listed
  // any more.
  expect(await recordOf('soap')).toBeUndefined();
  await expectCorePart('soap', 'none');
});

it('tells the registry of activity once a day, and its public copy never', async () => {
  vi.stubEnv('PELMOR_REGISTRY_COPY_URL', `${server.address}/copy`);
  core = await startTestCore();
  const { fetchRegistry } = core.bridge.coreExtensions;
  const registry = server.answers.get('/registry') ?? '';
  // With the registry gone, the first fetch has to turn to the copy.
  server.answers.set('/copy', JSON.stringify([soap('1.0.0')])).delete('/registry');
  // Two calls at once share one fetch: the list of requests below has a single pair of `/registry`
  // and `/copy` for them.
  expect(await Promise.all([fetchRegistry(), fetchRegistry()])).toEqual([
    { newPluginCount: 0 },
    { newPluginCount: 0 },
  ]);
  server.answers.set('/registry', registry);
  server.publish({ id: 'news', version: '1.0.0' }, {});
  await core.bridge.userSettings.set({ activity: { install_code: false } });
  expect([await fetchRegistry(), await fetchRegistry()]).toEqual([
    { newPluginCount: 1 },
    { newPluginCount: 0 },
  ]);
  vi.stubEnv('PELMOR_REGISTRY_URL', '');
  await fetchRegistry();
  // The first request failed, so its activity doesn't count as told and the third one sends it
  // again. Once that was answered, the fourth goes without the header.
  expect(server.requests.map(({ path, headers }) => [path, headers['x-pelmor-active']])).toEqual([
    ['/registry', 'day,ever'],
    ['/copy', undefined],
    ['/registry', 'day,ever'],
    ['/registry', undefined],
  ]);
  // The first request is left out because it was sent before `install_code` was switched off.
  expect(server.requests.slice(1).filter(({ headers }) => headers['x-pelmor-install'])).toEqual([]);
});

it('seeds our plugins, updates them, and installs one that only the registry lists', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-core-'));
  const resources = join(folder, 'resources');
  await mkdir(join(resources, 'bundled-plugins'), { recursive: true });
  await cp(
    join(import.meta.dirname, '../../../default.settings.json'),
    join(resources, 'default.settings.json'),
  );
  const ours = (id: string, version: string) =>
    ({ id, type: 'core', name: id, repo: `acme/${id}`, version }) as const;
  // `extra` is missing here on purpose: only the registry will list it.
  await writeFile(
    join(resources, 'extensions.json'),
    JSON.stringify([ours('rest', '1.0.0'), ours('gql', '1.0.0')]),
  );
  const ship = (id: string, text: string) => writeFile(join(resources, `bundled-plugins/${id}.js`), text);
  const paths = { userData: join(folder, 'user-data'), logs: folder, temp: folder, home: folder, resources };
  // Seeding is skipped unless the application is packaged.
  const options = { isPackaged: true, paths };
  const cached = async (id: string) => {
    const path = (await core.bridge.coreExtensions.getCachedPlugins())[id];
    return path && readFile(path, 'utf8');
  };
  await Promise.all([ship('rest', 'built'), ship('gql', 'built')]);
  core = await startTestCore({ folder, ...options });
  await expect.poll(() => cached('gql'), { timeout: 5000 }).toBe('built');
  // The version stays 1.0.0, so only a comparison of the contents can notice the new build.
  await ship('rest', 'rebuilt');
  core = await restartTestCore(core, options);
  // Until the new copy is in place there may be no path at all, but never the one of the old
  // build.
  expect(await cached('rest')).not.toBe('built');
  await expect.poll(() => cached('rest'), { timeout: 5000 }).toBe('rebuilt');

  for (const id of ['rest', 'gql', 'extra']) server.publish(ours(id, '1.1.0'), filesOf(id, '1.1.0'));
  // One missing file must fail the whole update of `gql` without holding up `rest`.
  server.answers.delete('/files/gql/1.1.0/gql-main.cjs');
  const { checkAndUpdate, checkForUpdates } = core.bridge.coreExtensions;
  expect((await checkForUpdates()).plugins.map(({ hasUpdate }) => hasUpdate)).toEqual([true, true, false]);
  // The calls start together but take turns: the second finds `rest` already updated by the first
  // and has nothing to do.
  expect(
    await Promise.all([checkAndUpdate(), checkAndUpdate('rest'), checkAndUpdate('extra')]),
  ).toMatchObject([
    { updated: ['rest'], failed: ['gql'], upToDate: false, error: expect.stringContaining('gql: HTTP 404') },
    { updated: [], upToDate: true },
    { updated: ['extra'] },
  ]);
  await expectCorePart('rest', '1.1.0');
  server.publish({ ...ours('rest', '2.0.0'), pelmorVersion: '>=99' }, {});
  expect(await checkAndUpdate('rest')).toMatchObject({ incompatible: ['rest'], upToDate: false });

  // From here on every download fails, so what still works comes from the disk.
  server.answers.clear();
  core = await restartTestCore(core, options);
  await expectCorePart('extra', '1.1.0');
  // The downloaded 1.1.0 is newer than the shipped 1.0.0 and survives seeding, while `gql` still
  // has its shipped copy.
  expect([await cached('rest'), await cached('gql')]).toEqual(["export default '1.1.0'", 'built']);
  expect((await core.bridge.coreExtensions.checkForUpdates()).error).toContain('HTTP 404');
  await core.bridge.coreExtensions.deleteCache('rest');
  await expectCorePart('rest', 'none');
  await core.bridge.extensions.reinstallCore('rest');
  // Version 1.0.0 shows that the shipped copy came back, not the deleted download.
  expect(await recordOf('rest')).toMatchObject({ enabled: true, version: '1.0.0' });
});
