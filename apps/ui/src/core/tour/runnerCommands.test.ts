/*
 * Checks the options for each kind of environment. `live` becomes `/live` because `dev.live` ends
 * in the same name, while `dev` has no such twin. `shop::ci/local` loses its nine-character prefix
 * and takes the file of profile `ci` in `shop`.
 */
import { expect, test } from 'vitest';
import { environmentOptions } from './runnerCommands';

const profileFile = '.pelmor/env-eu-public.yaml';
const loaded = {
  activeProfile: 'eu',
  data: {},
  order: ['dev', 'dev.live', 'live', 'shop::ci/local', '/p/.env.ci'],
  displayNames: {},
  profileFile,
  sourcePaths: { 'shop::ci/local': 'shop' },
  sourceProfiles: { 'shop::ci/local': 'ci' },
};

test.each([
  [null, ['--env', profileFile]],
  ['dev', ['--env', profileFile, '--environment', 'dev']],
  ['dev.live', ['--env', profileFile, '--environment', 'dev.live']],
  ['live', ['--env', profileFile, '--environment', '/live']],
  ['shop::ci/local', ['--env', 'shop/.pelmor/env-ci-public.yaml', '--environment', 'local']],
  ['/p/.env.ci', ['--env', '.env.ci']],
])('the command takes the variables of %s', (activeEnv, expected) => {
  expect(environmentOptions({ ...loaded, activeEnv }, '/p')).toEqual(expected);
});
