import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import type { ToastPayload, UpdateProgress } from '@pelmor/contract';
import type { MemoryShellOptions } from '@pelmor/shell/memory';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ReleaseServer } from '../testing/ReleaseServer';
import { startTestCore, type TestCore } from '../testing/startTestCore';

const system = vi.hoisted(() => ({ osRelease: '' }));
vi.mock('node:fs/promises', async (importOriginal) => {
  const real = await importOriginal<typeof import('node:fs/promises')>();
  const readFile = async (...args: Parameters<typeof real.readFile>) =>
    args[0] === '/etc/os-release' ? system.osRelease : real.readFile(...args);
  return { ...real, readFile };
});

const STABLE = '/api/download/stable/linux/latest.json';
const BETA = '/api/download/beta/linux/latest.json';
const PACKAGE = 'the bytes of a package';
const DIGEST = createHash('sha256').update(PACKAGE).digest('hex');
const INSTALL = 'Download & Install';

type StartOptions = Partial<MemoryShellOptions> & { keepsSchedule?: boolean };

let server: ReleaseServer;
let core: TestCore;
let toasts: string[];
let progress: UpdateProgress[];

beforeEach(async () => {
  system.osRelease = 'ID=linuxmint\nID_LIKE="Ubuntu debian"\n';
  server = await ReleaseServer.start();
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  vi.stubEnv('PELMOR_UPDATE_URL', server.address);
  vi.stubEnv('APPIMAGE', '');
  for (const printer of ['log', 'warn', 'error'] as const) vi.spyOn(console, printer).mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  server.close();
  return core.close();
});

const until = <Value>(look: () => Value) => expect.poll(look, { timeout: 10_000 });
const inFolder = (name: string) => join(core.folder, name);
const installed = () => readFile(inFolder('installed'), 'utf8').catch(() => null);
const titles = () => core.shell.shownMessages.map(({ title }) => title);
const states = () => progress.map(({ status }) => status).filter((status, at, all) => status !== all[at - 1]);
const checksOf = (kind: string) =>
  server.requests.filter(({ headers }) => headers['x-pelmor-check'] === kind);
const redirectTo = (Location: string) => (response: ServerResponse) =>
  response.writeHead(302, { Location }).end();
const writePkexec = (script: string) =>
  writeFile(inFolder('bin/pkexec'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });

function publish(changes: object = {}, feed = STABLE): void {
  const address = `${server.address}/package`;
  const sha256 = { deb: DIGEST, rpm: DIGEST, appimage: DIGEST };
  const release = { version: '2.5.0', deb: address, rpm: address, appimage: address, sha256, ...changes };
  server.answers.set(feed, JSON.stringify(release));
  server.answers.set('/package', (response) => response.end(PACKAGE));
}

/** A packaged 2.4.0. Its `pkexec` notes the command, the rights of the package's folder, and the package. */
async function start({ keepsSchedule = false, ...options }: StartOptions = {}): Promise<void> {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'], shouldAdvanceTime: true });
  core = await startTestCore({ isPackaged: true, version: '2.4.0', argv: ['pelmor'], ...options });
  // Drops the timers: a scheduled check would land in the middle of a later test.
  if (!keepsSchedule) vi.useRealTimers();
  await mkdir(inFolder('bin'));
  await writePkexec(
    `echo "$1 $2 \${3##*/} $(ls -ld "\${3%/*}" | cut -c1-10) $(cat "$3")" > ${inFolder('installed')}`,
  );
  vi.stubEnv('PATH', `${inFolder('bin')}:${process.env.PATH}`);
  toasts = [];
  progress = [];
  core.bridge.onUpdateProgress((received) => progress.push(received));
  const { connection } = core.window.page;
  for (const kind of ['info', 'warning', 'error']) {
    connection.on(`toast:${kind}`, ({ title, description }: ToastPayload) =>
      toasts.push(`${kind} | ${title} | ${description}`),
    );
  }
  connection.on('toast:channelSwitch', (offer: object) => toasts.push(Object.values(offer).join(' on ')));
}

describe('a manual check', () => {
  it.each([
    ['a development build', false, 'You are currently running a development build.'],
    ['a build without a feed', true, 'This build has no update feed.'],
  ])('asks nobody in %s', async (_name, isPackaged, reason) => {
    if (isPackaged) vi.stubEnv('PELMOR_UPDATE_URL', '');
    await start({ isPackaged, argv: [] });
    expect(await core.bridge.checkForUpdates('stable')).toEqual({ available: false });
    expect(toasts).toEqual([expect.stringContaining(reason)]);
    expect([server.requests, progress, await core.bridge.readUpdaterLog()]).toEqual([[], [], '']);
  });

  it.each([
    [
      '{"version":"2.4.0"}',
      'idle',
      "info | No Updates Available | You're running the latest version! (2.4.0)",
    ],
    ['{"version":"2.5.0"}', 'idle', 'warning | Update Error | Update not available for DEB format.'],
    ['{"version":', 'error', "error | Update Error | The update feed's answer is not valid JSON."],
    ['null', 'error', 'error | Update Error | The update feed names no valid version.'],
    [redirectTo(BETA), 'error', 'error | Update Error | The update feed answered with status 302.'],
    [
      (response: ServerResponse) => response.destroy(),
      'error',
      'error | Update Error | The update feed could not be read: socket hang up',
    ],
  ])('of the feed %s ends in "%s"', async (answer, state, toast) => {
    await start();
    server.answers.set(STABLE, answer);
    await core.bridge.checkForUpdates('stable');
    await until(() => toasts).toEqual([toast]);
    expect(states()).toEqual(['checking', state]);
    expect(await core.bridge.ipc.invoke('app:getUpdateState')).toEqual({ state });
    expect(await core.bridge.readUpdaterLog()).toContain(state === 'error' ? '[ERROR]' : '[INFO] Checking');
  });

  it('names the version before an update once, and the machine only while that is allowed', async () => {
    await start();
    await core.bridge.userSettings.set({ updates: { last_run_version: '2.3.0' } });
    await core.bridge.checkForUpdates('stable');
    publish({ version: '2.4.0' });
    await core.bridge.checkForUpdates('stable');
    expect(await core.bridge.readUpdaterLog()).toContain('Updated from v2.3.0 to v2.4.0');
    await core.bridge.userSettings.set({ activity: { install_code: false } });
    await core.bridge.checkForUpdates('stable');

    const { getInstallCode } = await import('../activity/installCode');
    const code = (await getInstallCode()) || undefined;
    const sent = checksOf('main').map(({ headers }) => [
      headers['x-pelmor-updated-from'],
      headers['x-pelmor-install'],
    ]);
    expect(sent).toEqual([
      ['2.3.0', code],
      ['2.3.0', code],
      [undefined, undefined],
    ]);
    expect((await core.bridge.userSettings.get()).updates?.last_run_version).toBe('2.4.0');
  });
});

describe('an update', () => {
  it.each([
    ['ID=debian', 'dpkg -i pelmor-latest.deb'],
    ['ID=fedora\nNAME=debian', 'rpm -Uvh pelmor-latest.rpm'],
  ])('is installed from a private folder on %j, and the application restarts', async (osRelease, command) => {
    system.osRelease = osRelease;
    await start();
    publish({ deb: '/5', rpm: '/5' });
    for (const hop of [5, 4, 3, 2, 1])
      server.answers.set(`/${hop}`, redirectTo(hop > 1 ? `/${hop - 1}` : '/package'));
    core.shell.answers.push(INSTALL);
    expect(await core.bridge.checkForUpdates('stable')).toEqual({ available: true, version: '2.5.0' });

    await until(() => core.shell.exitCode).toBe(0);
    expect(await installed()).toBe(`${command} drwx------ ${PACKAGE}\n`);
    expect(states()).toEqual(['checking', 'idle', 'downloading', 'installing', 'ready']);
    expect(progress).toContainEqual(expect.objectContaining({ percent: 100, total: PACKAGE.length }));
    expect([titles(), core.shell.relaunches]).toEqual([['Update Available', 'Update Complete'], true]);
    expect(await readdir(inFolder('temp'))).toEqual([]);
    expect(
      Object.keys(server.requests.findLast(({ path }) => path === '/package')?.headers ?? {}).join(),
    ).not.toContain('pelmor');
  });

  it('of an AppImage is verified too, and left for the user to run', async () => {
    vi.stubEnv('APPIMAGE', '/home/user/Pelmor.AppImage');
    await start();
    publish({ sha256: { deb: DIGEST, appimage: '0'.repeat(64) } });
    core.shell.answers.push(INSTALL, INSTALL);
    await core.bridge.checkForUpdates('stable');
    await until(() => toasts).toEqual([expect.stringContaining('could not be verified')]);

    publish();
    await core.bridge.checkForUpdates('stable');
    await until(() => states().slice(-2)).toEqual(['ready', 'idle']);
    const file = core.shell.shownMessages.at(-1)?.detail?.split('\n')[1] ?? '';
    expect([await readFile(file, 'utf8'), (await stat(file)).mode & 0o777]).toEqual([PACKAGE, 0o755]);
    expect([await installed(), core.shell.relaunches]).toEqual([null, false]);
  });

  const serve = (answer: string | ((response: ServerResponse) => void)) =>
    server.answers.set('/package', answer);
  const cut = (response: ServerResponse) =>
    response.writeHead(200, { 'Content-Length': 999 }).write(PACKAGE, () => response.destroy());

  it.each<[string, () => unknown, RegExp]>([
    [
      'other bytes',
      () => serve('swapped'),
      /Installation Failed \| .*could not be verified: it doesn't match/,
    ],
    ['no digest', () => publish({ sha256: {} }), /Installation Failed \| .*has no SHA-256 digest/],
    ['plain HTTP', () => publish({ deb: 'http://127.0.0.1:9/package' }), /Download Error \| .*Only HTTPS/],
    [
      'a missing file',
      () => publish({ deb: 'gone' }),
      /Update Download Failed \| Failed to download update: 404/,
    ],
    [
      'endless redirects',
      () => serve(redirectTo('/package')),
      /Update Download Failed \| Too many redirects while/,
    ],
    ['a cut download', () => serve(cut), /Download Error \| Network error/],
    [
      'a refused prompt',
      () => writePkexec('echo Request dismissed >&2; exit 126'),
      /Installation Failed \| Command failed: pkexec dpkg -i .*\n\nRequest dismissed$/,
    ],
    [
      'no pkexec',
      () => {
        vi.stubEnv('PATH', inFolder('bin'));
        return rm(inFolder('bin/pkexec'));
      },
      /Installation Failed \| pkexec, which asks for the password, is not installed/,
    ],
  ])('fails with %s, and leaves nothing behind', async (_name, spoil, message) => {
    await start();
    publish();
    await spoil();
    core.shell.answers.push(INSTALL);
    await core.bridge.checkForUpdates('stable');
    await until(() => toasts).toEqual([expect.stringMatching(message)]);
    expect([states().at(-1), await installed(), core.shell.exitCode]).toEqual(['error', null, null]);
    expect(await readdir(inFolder('temp'))).toEqual([]);
  });

  it('refuses a check while it downloads, and quitting removes the partial file', async () => {
    await start();
    publish();
    serve((response) => response.writeHead(200, { 'Content-Length': 44 }).write(PACKAGE));
    core.shell.answers.push(INSTALL);
    await core.bridge.checkForUpdates('stable');
    await until(() => progress.at(-1)?.percent).toBe(50);
    expect(await core.bridge.checkForUpdates('stable')).toEqual({ available: false, inProgress: true });
    expect(toasts).toEqual([expect.stringContaining('Update In Progress')]);

    core.shell.app.quit();
    await until(() => core.shell.exitCode).toBe(0);
    expect(await readdir(inFolder('temp'))).toEqual([]);
  });

  it('is installed to its end when the user quits meanwhile', async () => {
    await start();
    publish();
    await writePkexec(`sleep 1; echo done > ${inFolder('installed')}`);
    core.shell.answers.push(INSTALL);
    await core.bridge.checkForUpdates('stable');
    await until(() => states().at(-1)).toBe('installing');
    core.shell.app.quit();
    await until(() => core.shell.exitCode).toBe(0);
    expect(await installed()).toBe('done\n');
  });

  it('lets the user stay with what could not be saved, and restarts later without a second install', async () => {
    await start();
    publish();
    const { connection } = core.window.page;
    let isWritable = false;
    let unsaved = ['users.pelm'];
    connection.on('files:queryUnsavedTabs', (id: string) =>
      connection.send(`files:unsavedTabsReply:${id}`, [unsaved]),
    );
    connection.on('files:saveUnsavedForPaths', (id: string) => {
      if (isWritable) unsaved = [];
      connection.send(`files:unsavedSavedAck:${id}`, [{ cancelled: false, failed: unsaved }]);
    });
    core.shell.answers.push(INSTALL, 'OK', 'Cancel');
    await core.bridge.checkForUpdates('stable');
    await until(() => toasts).toEqual([expect.stringContaining('Restart Required')]);
    expect([core.shell.relaunches, core.shell.exitCode]).toEqual([false, null]);

    isWritable = true;
    await core.bridge.checkForUpdates('stable');
    await until(() => core.shell.relaunches).toBe(true);
    expect(titles()).toEqual(['Update Available', 'Update Complete', 'Unsaved Changes', 'Update Complete']);
  });
});

it('checks after ten seconds and every hour, and names the other channel once for a version', async () => {
  await start({ keepsSchedule: true });
  await core.bridge.userSettings.set({ updates: { channel: 'early-access' } });
  publish({ version: '2.5.0-beta.1' }, BETA);
  publish({ version: '2.4.1' });

  vi.advanceTimersByTime(10_000);
  await until(() => [titles(), toasts]).toEqual([['Pelmor Update Available'], ['2.4.1 on stable']]);
  expect(core.shell.shownMessages[0]?.message).toBe(
    'A new version (2.5.0-beta.1) (Early Access) of Pelmor is available.',
  );
  expect(checksOf('cross')).toMatchObject([
    { path: STABLE, headers: { 'x-pelmor-channel': 'early-access' } },
  ]);

  core.shell.answers.push('Download');
  vi.advanceTimersByTime(3_600_000);
  await until(() => core.shell.relaunches).toBe(true);
  expect([checksOf('main').length, toasts.length]).toEqual([2, 1]);
});
