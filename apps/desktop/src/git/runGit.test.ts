/*
 * Runs the real git in a temporary folder to check how an overlong report is cut and where output
 * is kept.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { TestRepository } from '../testing/TestRepository';
import { git } from './runGit';

const folder = mkdtempSync(join(tmpdir(), 'pelmor-git-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('of a report without end, the end is kept', async () => {
  const noise = "!head -c 5000000 /dev/zero | tr '\\0' x >&2; echo 'fatal: gone' >&2; false";
  // Git hands an alias that starts with "!" to a shell, so five million characters reach standard
  // error before the last line.
  const message = await git(folder, ['-c', `alias.noise=${noise}`, 'noise']).catch(String);
  expect(message.slice(-12)).toBe('xfatal: gone');
  expect(message.length).toBeLessThan(2_500_000);
});

test('what git prints in a repository needs no temporary folder', async () => {
  TestRepository.create(folder).commit('first');
  // Any file created under the system's temporary folder would now fail.
  vi.stubEnv('TMPDIR', join(folder, 'missing'));
  expect(await git(folder, ['log', '--format=%s'])).toBe('first\n');
  vi.unstubAllEnvs();
});
