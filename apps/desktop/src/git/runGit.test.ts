import { tmpdir } from 'node:os';
import { expect, test } from 'vitest';
import { git } from './runGit';

test('of a report without end, the end is kept', async () => {
  const noise = "!head -c 5000000 /dev/zero | tr '\\0' x >&2; echo 'fatal: gone' >&2; false";
  const message = await git(tmpdir(), ['-c', `alias.noise=${noise}`, 'noise']).catch(String);
  expect(message.slice(-12)).toBe('xfatal: gone');
  expect(message.length).toBeLessThan(2_500_000);
});
