/*
 * Runs a round trip in a real temporary folder, with a fresh instance at each step so that none
 * can lean on a key that an earlier one holds in memory.
 */
import { mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Secrets } from './Secrets';

test('without a keyring, a secret is opened again only with the key file, which only its user reads', async () => {
  // Whatever keyring this machine runs is none of a test's business.
  process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere';
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-secrets-'));
  const hidden = await new Secrets(folder).protect('pass wörd');
  expect(hidden).not.toContain('pass');
  expect(await new Secrets(folder).reveal(hidden)).toBe('pass wörd');
  if (process.platform === 'linux') {
    expect((await stat(join(folder, 'secrets.key'))).mode & 0o777).toBe(0o600);
    // Revealing creates no key, so a new instance answers null instead of making another file.
    await rm(join(folder, 'secrets.key'));
    expect(await new Secrets(folder).reveal(hidden)).toBeNull();
  }
  await rm(folder, { recursive: true });
});
