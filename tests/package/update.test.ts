/*
 * Installs an old version of the package for real, lets it meet a series of broken updates, and
 * then updates it to the new one. Both packages are built beforehand, and a local release server
 * plays the feed, whose answers the test swaps before each check. The old version must stay
 * installed after each failure. The last update must bring back the windows and the unsaved text.
 */
import { execFile } from 'node:child_process';
import { createReadStream } from 'node:fs';
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ReleaseServer } from '../../apps/desktop/src/testing/ReleaseServer';
import { version as NEW } from '../../package.json';
import { DocumentDriver } from '../DocumentDriver';
import { Application } from '../harness';

const OLD = '0.0.1';
const FEED = '/api/download/stable/linux';
const SLOW = { timeout: 60_000 };

const run = promisify(execFile);
const asRoot = (program: string, ...args: string[]) =>
  process.getuid?.() === 0 ? run(program, args) : run('sudo', [program, ...args]);
/**
 * A command that is missing or fails gives null, which stands for "not installed" in the set-up
 * and the clean-up.
 */
const installedVersion = () =>
  run('/usr/bin/pelmor', ['--version']).then(
    ({ stdout }) => stdout.trim(),
    () => null,
  );

let folder: string;
let server: ReleaseServer;
let application: Application;
let wasInstalled: boolean;
let next: { file: string; latest: { deb: string } };

async function makePackage(version: string) {
  const out = join(folder, version);
  const script = join(import.meta.dirname, '../../scripts/package.mjs');
  await run(process.execPath, [script, '--fast', '--version', version, '--out', out]);
  const latest = JSON.parse(await readFile(join(out, 'latest.json'), 'utf8'));
  return { file: join(out, latest.deb), latest };
}

beforeAll(async () => {
  // Asked before anything is installed, because the clean-up uses it to decide between removing
  // the package and leaving one in place.
  wasInstalled = (await installedVersion()) !== null;
  folder = await mkdtemp(join(tmpdir(), 'pelmor-feed-'));
  server = await ReleaseServer.start();
  // mkdtemp makes a folder that only its owner can enter, but the application may run as another
  // user and has to read the certificate in it.
  await chmod(folder, 0o755);
  await writeFile(join(folder, 'feed.pem'), server.certificate);
  const [old, made] = await Promise.all([makePackage(OLD), makePackage(NEW)]);
  next = made;
  await asRoot('dpkg', '-i', old.file);
});
afterAll(async () => {
  // The set-up may have failed before the application existed, hence the question mark.
  await application?.close();
  server.close();
  if (!wasInstalled) await asRoot('dpkg', '--purge', 'pelmor');
  else if ((await installedVersion()) === OLD) await asRoot('dpkg', '-i', next.file);
  await rm(folder, { recursive: true });
});

const inFolder = (name: string) => join(application.folder, name);
const mainChecks = () => server.requests.filter(({ headers }) => headers['x-pelmor-check'] === 'main');

/**
 * Sets both the description and the file, so each call also undoes the fault that the case before
 * it put into either. `changes` wins over the real values.
 */
function publish(changes: object = {}): void {
  server.answers.set(`${FEED}/latest.json`, JSON.stringify({ ...next.latest, ...changes }));
  server.answers.set(`${FEED}/${next.latest.deb}`, async (response) => {
    response.writeHead(200, { 'Content-Length': (await stat(next.file)).size });
    createReadStream(next.file).pipe(response);
  });
}

/** Nobody can type a password here: this `pkexec` leaves its command for `answerPrompt`, and ends as it is told. */
async function installPkexec(): Promise<void> {
  // The command is written under another name and then renamed, so a reader never finds half of
  // it. The loop waits for an answer that is not empty, and gives up if `asked` disappears.
  const script = `#!/bin/sh
cd "$HOME" && printf '%s\\n' "$@" > asking && mv asking asked
until [ -s answer ]; do [ -e asked ] || exit 1; sleep 0.1; done
status=$(cat answer) && rm asked answer
[ "$status" = 0 ] || echo 'Request dismissed' >&2
exit "$status"
`;
  await mkdir(inFolder('bin'), { recursive: true });
  await writeFile(inFolder('bin/pkexec'), script, { mode: 0o755 });
}

async function answerPrompt(isGranted: boolean): Promise<void> {
  const asked = () => readFile(inFolder('home/asked'), 'utf8');
  await expect.poll(asked, SLOW).toMatch(/^dpkg\n-i\n.*\.deb\n$/);
  // The first word is `dpkg` itself, which `asRoot` already gets as its program, so only `-i` and
  // the file are passed on. The answer is written after the installation, as the real program
  // would end only then.
  if (isGranted) await asRoot('dpkg', ...(await asked()).trim().split('\n').slice(1));
  await writeFile(inFolder('home/answer'), isGranted ? '0' : '126');
}

test('the installed version survives every failed update, and comes back as the next with windows and text', async () => {
  // The feed first offers the version that is already running, so the scheduled check ends without
  // an update and cannot disturb the cases below.
  publish({ version: OLD });
  application = await Application.start({
    installed: { PELMOR_UPDATE_URL: server.address, NODE_EXTRA_CA_CERTS: join(folder, 'feed.pem') },
    files: { 'notes.pelm': '' },
    settings: { startup: { restore_windows: 'none' }, editor: { auto_save: false } },
  });
  await installPkexec();
  const { page } = application;
  const notes = await DocumentDriver.open(application, 'notes.pelm');
  await notes.type('typed before the update');
  // The scheduled check is over before the first manual one, which it would refuse.
  const log = () => readFile(join(application.userData, 'logs/updater.log'), 'utf8');
  await expect.poll(log, SLOW).toContain('No update available');
  const versionButton = page.getByRole('button', { name: `v${OLD}` });
  await versionButton.waitFor();

  const check = () => application.chooseMenu('Help', 'Check for Updates');
  const download = () => check().then(() => application.answer('Download & Install'));
  // Waits for the message, then for the version button to return from its busy state, and last
  // asks the installed command itself. Each failure goes through all three.
  const says = async (title: string, description: string) => {
    const toast = page.getByRole('listitem').filter({ hasText: title }).filter({ hasText: description });
    await toast.waitFor(SLOW);
    await versionButton.waitFor();
    expect(await installedVersion()).toBe(OLD);
  };

  await versionButton.click();
  await says('No Updates Available', `You're running the latest version! (${OLD})`);

  server.answers.set(`${FEED}/latest.json`, '{"version": ');
  await check();
  await says('Update Error', 'not valid JSON');

  // No real package has a checksum of 64 zeros, so the download succeeds and the verification must
  // stop it.
  publish({ sha256: { deb: '0'.repeat(64) } });
  await download();
  await says('Installation Failed', 'could not be verified');

  publish();
  server.answers.set(`${FEED}/${next.latest.deb}`, (response) => {
    // Promises 100 MB, sends 1 MB and cuts the connection, so the download ends in the middle.
    response.writeHead(200, { 'Content-Length': 1e8 }).write(Buffer.alloc(1e6), () => response.destroy());
  });
  await download();
  await says('Download Error', 'aborted');

  publish();
  await download();
  await page.getByRole('button', { name: 'Installing...' }).waitFor(SLOW);
  // The package is sound this time; only the permission is refused.
  await answerPrompt(false);
  await says('Installation Failed', 'Request dismissed');

  await application.chooseMenu('File', 'Settings');
  await page.getByText('[ERROR] Installation Failed').waitFor();

  // An untitled document needs the file chooser, after the old version's files are gone.
  await application.chooseMenu('File', 'New File');
  await page.getByRole('tabpanel', { name: 'untitled.pelm' }).getByRole('textbox').first().focus();
  await page.keyboard.type('never saved');
  // A second start with the home folder opens another window, so the relaunch has two windows to
  // bring back.
  await application.startAgain(application.home);
  await expect.poll(() => application.pages.length).toBe(2);
  // With auto-save off the typed text exists only in the window. It can reach the disk only
  // through the saving that the update asks for.
  expect(await notes.read()).toBe('');

  await download();
  await answerPrompt(true);
  await application.followRelaunch(async () => {
    // The answers follow the order of the dialogs, the last being the file chooser for the
    // untitled document.
    for (const button of ['OK', 'Save All & Quit', 'Save']) await application.answer(button);
  });

  expect(await installedVersion()).toBe(NEW);
  expect(await notes.read()).toContain('typed before the update');
  expect(await readdir(application.project ?? '')).toContain('untitled.pelm');
  await expect.poll(() => application.pages.length).toBe(2);
  const shown = () => Promise.all(application.pages.map((window) => window.locator('body').innerText()));
  // One window must show both the notes tab and the text of the untitled document.
  await expect.poll(shown).toContainEqual(expect.stringMatching(/notes\.pelm.*never saved/s));
  await application.page.getByRole('button', { name: `v${NEW}`, exact: true }).waitFor();
  await application.page.getByRole('complementary', { name: "What's new" }).waitFor();
  // The new version tells the feed which version it came from, so this header proves that the
  // relaunch knew of the update.
  await expect.poll(() => mainChecks().at(-1)?.headers['x-pelmor-updated-from'], SLOW).toBe(OLD);
}, 300_000);
