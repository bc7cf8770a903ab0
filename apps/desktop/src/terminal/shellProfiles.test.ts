/*
 * Runs detection and choice against invented machines, so the result doesn't hang on the shells of
 * the computer that runs the tests. A row holds the machine, the configured value, the expected
 * ids in order, the command line to start and the value reported as unavailable.
 */
import { expect, test } from 'vitest';
import { detectShells, type PlatformFacts, resolveShellProfile } from './shellProfiles';

const machine = (platform: string, env: PlatformFacts['env'], ...files: string[]): PlatformFacts => ({
  platform,
  env,
  exists: (path) => files.includes(path),
  readFile: () => '# shells\n/bin/bash\nsh\n/bin/zsh\n/usr/bin/zsh\n',
});
/**
 * `sh` exists here but is relative, so it must be dropped. `/opt/x/nu` is found only when PATH
 * names its folder.
 */
const UNIX = ['/bin/bash', '/bin/zsh', '/usr/bin/zsh', 'sh', '/opt/x/nu'];
const GIT_BASH = 'C:\\Program Files\\Git\\bin\\bash.exe';

test.each([
  [
    machine('linux', { SHELL: '/bin/zsh', PATH: '/opt/x' }, ...UNIX),
    '',
    'zsh bash nu',
    '/bin/zsh -l',
    undefined,
  ],
  [machine('darwin', {}, ...UNIX), '', 'bash zsh', '/bin/zsh -l', undefined],
  [machine('linux', {}, ...UNIX), 'fish', 'bash zsh', '/bin/bash -l', 'fish'],
  [machine('linux', {}, ...UNIX), ' /usr/bin/zsh ', 'bash zsh', '/usr/bin/zsh -l', undefined],
  [
    machine('win32', { ComSpec: 'C:\\cmd.exe' }, 'C:\\cmd.exe', GIT_BASH),
    '',
    'cmd gitbash',
    'C:\\cmd.exe',
    undefined,
  ],
  [machine('win32', {}, GIT_BASH), 'gitbash', 'gitbash', `${GIT_BASH} --login -i`, undefined],
  [machine('win32', {}), '', '', 'powershell.exe', undefined],
])('%# finds and chooses shells', (facts, configured, ids, started, missing) => {
  const shells = detectShells(facts);
  // The facts and the list are passed in, since the defaults would read the real machine.
  const { profile, unavailable } = resolveShellProfile(configured, facts, shells);
  expect([
    shells.map(({ id }) => id).join(' '),
    [profile.path, ...profile.args].join(' '),
    unavailable,
  ]).toEqual([ids, started, missing]);
});
