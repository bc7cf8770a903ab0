/*
 * Runs the install, uninstall and upgrade paths against real links in a temporary folder, with
 * small shell scripts in place of `pkexec` and `osascript`. `start` writes those scripts, points
 * the link folder and the PATH at the temporary folder and starts a core; the tests then call its
 * `cli` bridge and read the link back from disk.
 */
import { execSync } from 'node:child_process';
import { chmod, readlink, symlink } from 'node:fs/promises';
import { temporaryProject } from '@pelmor/engine/node/testing/temporaryProject';
import type { MemoryShellOptions } from '@pelmor/shell/memory';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { restartTestCore, startTestCore } from '../testing/startTestCore';

afterEach(() => vi.unstubAllEnvs());

/**
 * Plays a granted prompt: `shift` drops `--disable-internal-agent`, and the rest, `/bin/sh -c
 * <command>`, is run. It needs a PATH of its own, since the stubbed one has no `ln` or `rm`.
 */
const GRANTS = 'shift; PATH=/usr/bin:/bin exec "$@"';

/** A link folder whose name a shell would take apart, and a PATH with nothing but stand-ins. */
async function start(programs: Record<string, string>, options: Partial<MemoryShellOptions> = {}) {
  const name = `it's "$HOME"`;
  const folder = await temporaryProject({ [`${name}/`]: '' });
  for (const [program, script] of Object.entries(programs)) {
    await folder.write(program, `#!/bin/sh\n${script}\n`);
    await chmod(folder.path(program), 0o755);
  }
  vi.stubEnv('PELMOR_LINK_FOLDER', folder.path(name));
  // A program that a test does not supply is therefore missing, whatever the machine has
  // installed.
  vi.stubEnv('PATH', folder.root);
  const core = await startTestCore({ platform: 'linux', ...options });
  onTestFinished(() => core.close());
  const launcher = `${core.shell.app.paths.resources}/bin/pelmor`;
  return { core, cli: core.bridge.cli, folder, link: folder.path(`${name}/pelmor`), launcher };
}

test('the link replaces a dangling one of ours, and is removed again', async () => {
  const { cli, link, launcher } = await start({ pkexec: GRANTS });
  // The target ends like a launcher in a clone but is not this core's, so the link counts as
  // `stale`: not installed, yet free to be replaced.
  await symlink('/moved/apps/desktop/bin/pelmor', link);
  expect(await cli.isInstalled()).toBe(false);
  expect(await cli.install()).toMatchObject({ success: true });
  expect([await readlink(link), await cli.isInstalled()]).toEqual([launcher, true]);
  expect(await cli.uninstall()).toEqual({ success: true, message: 'CLI uninstalled successfully.' });
  expect(await cli.uninstall()).toEqual({ success: true, message: 'CLI is not currently installed.' });
});

test("somebody else's command is named and left", async () => {
  const { cli, link } = await start({ pkexec: GRANTS });
  // This target matches no known launcher, so both calls must refuse before any prompt.
  await symlink('/other/bin/pelmor', link);
  for (const result of [await cli.install(), await cli.uninstall()])
    expect(result).toEqual({ success: false, message: expect.stringContaining(link) });
  expect(await readlink(link)).toBe('/other/bin/pelmor');
});

// In the last row `0:9: execution error: Read-only. (1)` loses its number, its prefix and its
// closing full stop, which leaves `Read-only`.
test.each([
  ['linux', {}, 'Installation failed: pkexec, which asks for the password, is not installed. Run'],
  ['linux', { pkexec: 'exit 126' }, 'Installation cancelled.'],
  [
    'darwin',
    { osascript: 'echo "0:9: execution error: User canceled. (-128)" >&2; exit 1' },
    'Installation cancelled.',
  ],
  [
    'darwin',
    { osascript: 'echo "0:9: execution error: Read-only. (1)" >&2; exit 1' },
    'Installation failed: Read-only. Run',
  ],
] as const)(
  'a prompt that fails on %s gives a command that works: %j',
  async (platform, programs, message) => {
    const { cli, link, launcher } = await start(programs, { platform });
    const { command = '', ...result } = await cli.install();
    expect(result).toEqual({ success: false, message: expect.stringContaining(message) });
    // Running the suggested command for real proves its quoting, as the folder's name holds both
    // quote marks and a `$`.
    execSync(command.replace(/^sudo /, ''), { env: { PATH: '/usr/bin:/bin' } });
    expect(await readlink(link)).toBe(launcher);
  },
);

test('after an upgrade the link is renewed, and a refusal holds for that version', async () => {
  const packaged = { isPackaged: true, argv: ['pelmor'], platform: 'linux' as const };
  const started = await start({ pkexec: GRANTS }, { ...packaged, version: '2.4.0' });
  await started.cli.install();
  // From here on every prompt is refused, and each one adds a newline to `pkexec.asked`.
  await started.folder.write('pkexec', '#!/bin/sh\necho >> "$0.asked"; exit 126');
  let { core } = started;
  for (const version of ['2.4.1', '2.4.1', '2.4.2']) {
    core = await restartTestCore(core, { ...packaged, version });
    const { getUserSettings } = await import('../settings/userSettings');
    await vi.waitFor(() => expect(getUserSettings().cli?.declinedVersion).toBe(version), 10_000);
  }
  await core.close({ keep: true });
  // Three starts but two newlines: 2.4.1 asked once, its second start stayed quiet, and 2.4.2
  // asked again.
  expect(await started.folder.read('pkexec.asked')).toBe('\n\n');
});
