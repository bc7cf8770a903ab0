/*
 * Builds a prerelease package with the real script and examines the result: its feed file,
 * checksum, version, file list and, once unpacked, its own Node and command. The strict umask
 * would show up as missing read rights in the list.
 */
import { execSync } from 'node:child_process';
import { join } from 'node:path';
import { temporaryProject } from '@pelmor/engine/node/testing/temporaryProject';
import { expect, test } from 'vitest';

test('a prerelease ranks below its release, knows its feed, and is readable by all whatever the umask', async () => {
  const { root, read } = await temporaryProject();
  const run = (command: string) => execSync(command, { cwd: root, encoding: 'utf8', stdio: 'pipe' }).trim();
  const script = join(import.meta.dirname, '../../scripts/package.mjs');
  run(
    `umask 077; PELMOR_UPDATE_URL=https://feed.test node '${script}' --fast --version 0.2.0-beta.1 --out '${root}'`,
  );

  const { version, deb, sha256 } = JSON.parse(await read('latest.json'));
  expect(version).toBe('0.2.0-beta.1');
  expect(run(`sha256sum ${deb}`)).toBe(`${sha256.deb}  ${deb}`);
  // Debian sorts a tilde before the end of a version, so `0.2.0~beta.1` is older than `0.2.0`;
  // with a hyphen it would count as newer.
  expect(run(`dpkg-deb --field ${deb} Version`)).toBe('0.2.0~beta.1');

  const entries = run(`dpkg-deb --contents ${deb}`).split('\n');
  // Keeps each entry with other rights or owners, and each source map; none may remain.
  expect(
    entries.filter((line) => !/^(.rwxr-xr-x|-rw-r--r--) root\/root/.test(line) || line.endsWith('.map')),
  ).toEqual([]);
  for (const path of [
    'playground-project/.pelmor/env-public.yaml',
    'skills/base.skill.md',
    'runtime/LICENSE',
  ])
    expect(entries).toContainEqual(expect.stringContaining(path));

  run(`dpkg-deb --extract ${deb} .`);
  expect(run('opt/pelmor/runtime/node opt/pelmor/cli/dist/pelmor.cjs --version')).toBe(version);
  expect(run('grep -rl https://feed.test opt/pelmor/desktop/dist')).not.toBe('');
});
