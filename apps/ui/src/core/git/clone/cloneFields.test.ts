/*
 * Checks which addresses each way of signing in accepts, how the mode follows the address, and
 * which fields reach the request.
 */
import { expect, test } from 'vitest';
import { cloneProblemOf, cloneRequestOf, EMPTY_CLONE_FIELDS, modeForUrl } from './cloneFields';

// The last column is the title of the problem, undefined where the address may be sent. The git@
// address with spaces around it passes, since the check trims first.
test.each([
  ['https://host/a', 'token', undefined],
  ['git://host/a', 'auto', undefined],
  [' git@host:a/b ', 'ssh', undefined],
  ['https://host', 'auto', 'Invalid repository URL'],
  ['git@host:a/b', 'auto', 'SSH URLs require SSH key authentication'],
  ['git://host/a', 'token', 'Token authentication requires an HTTPS URL'],
  ['https://host/a', 'ssh', 'SSH key authentication requires an SSH URL'],
] as const)('%s in the mode %s', (url, mode, title) => {
  expect(cloneProblemOf({ ...EMPTY_CLONE_FIELDS, url, mode })?.title).toBe(title);
});

test('the mode follows the address, and only its own secrets are sent', () => {
  expect([
    modeForUrl('git@h', 'token'),
    modeForUrl('https://', 'ssh'),
    modeForUrl('https://', 'token'),
  ]).toEqual(['ssh', 'auto', 'token']);
  // All secrets are filled in, so one that slips into the request of another mode fails the
  // comparison.
  const fields = { url: 'u', token: 't', keyPath: 'k', passphrase: 'p' };
  expect(cloneRequestOf({ ...fields, mode: 'auto' })).toEqual({ repoUrl: 'u' });
  expect(cloneRequestOf({ ...fields, mode: 'ssh' })).toEqual({
    repoUrl: 'u',
    sshKeyPath: 'k',
    sshPassphrase: 'p',
  });
  // A blank path counts as no key file, and the passphrase is dropped with it.
  expect(cloneRequestOf({ ...fields, mode: 'ssh', keyPath: ' ' })).toEqual({
    repoUrl: 'u',
    useSshAgent: true,
  });
});
