import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';

const NOBODY = 65534;
const NODE_PROGRAMS = ['node', 'nodejs', 'npm', 'npx', 'corepack'];

/**
 * The options that start a program as somebody who has only just installed the package: not root, no Node on the PATH,
 * nothing of this process's environment. `folder` becomes theirs; stand-in programs go into its `bin`.
 */
export function asNewcomer({ folder, home }: { folder: string; home: string }, env: NodeJS.ProcessEnv = {}) {
  const programs = join(folder, 'programs');
  const isRoot = process.getuid?.() === 0;
  if (!existsSync(programs)) {
    mkdirSync(programs);
    for (const name of readdirSync('/usr/bin'))
      if (!NODE_PROGRAMS.includes(name)) symlinkSync(join('/usr/bin', name), join(programs, name));
    if (isRoot) execFileSync('chown', ['-hR', `${NOBODY}:${NOBODY}`, folder]);
  }
  return {
    cwd: home,
    env: {
      HOME: home,
      PATH: `${join(folder, 'bin')}:${programs}`,
      SHELL: '/bin/sh',
      LANG: 'C.UTF-8',
      ...env,
    },
    ...(isRoot && { uid: NOBODY, gid: NOBODY }),
  };
}
