import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import { GitError, type GitOptions, git, gitBytes } from './runGit';

/** The time limit of runs that nobody asked for: while one hangs, all that need its answer wait. */
export const unaskedLimit = (): AbortSignal => AbortSignal.timeout(30_000);

interface Setting {
  key: string;
  value: string;
  /** It came with the repository, so a stranger may have written it. */
  isOwn: boolean;
}

/** The settings whose keys match, weakest first. Section and variable names come in lower case. */
export async function readSettings(folder: string, pattern: string): Promise<Setting[]> {
  const args = ['config', '--show-scope', '-z', '--get-regexp', pattern];
  const output = await git(folder, args, { signal: unaskedLimit() }).catch((failure) => {
    if (failure instanceof GitError && failure.exitCode === 1) return '';
    throw failure;
  });
  return [...output.matchAll(/([^\0]*)\0([^\n\0]*)(?:\n([^\0]*))?\0/g)].map(([, scope, key = '', value]) => ({
    key,
    value: value ?? 'true',
    isOwn: scope === 'local' || scope === 'worktree',
  }));
}

const NAMES_A_PROGRAM =
  '^(core\\.(sshcommand|gitproxy|askpass|alternaterefscommand)|remote\\..*\\.(uploadpack|vcs)|credential\\.(.*\\.)?helper)$';

export const UNATTENDED = {
  // Not "ext", which runs its address, and no helper program.
  GIT_ALLOW_PROTOCOL: 'https:http:ssh:git:file',
  GIT_ASKPASS: '',
  SSH_ASKPASS_REQUIRE: 'never',
  GCM_INTERACTIVE: 'never',
};

/** Unasked, servers are left alone where the repository's own configuration names programs to reach them with. */
export const mayAskServers = async (folder: string): Promise<boolean> =>
  !(await readSettings(folder, NAMES_A_PROGRAM)).some(({ isOwn, value }) => isOwn && value);

const NO_DIFF_PROGRAMS = ['--no-ext-diff', '--no-textconv', '--no-color', '--submodule=short'];
/** Looking into a submodule's files would run the filters of its configuration. */
const NOT_INTO_SUBMODULES = '--ignore-submodules=dirty';
const SAFE_OPTIONS: Record<string, string[]> = {
  status: [NOT_INTO_SUBMODULES],
  diff: [...NO_DIFF_PROGRAMS, NOT_INTO_SUBMODULES],
  log: NO_DIFF_PROGRAMS,
  show: NO_DIFF_PROGRAMS,
};

/** They never look at the working tree's files, so the run that asks for the filters is saved. */
const USES_NO_FILTER = new Set([
  'cat-file',
  'config',
  'remote',
  'symbolic-ref',
  'for-each-ref',
  'rev-parse',
  'rev-list',
  'show-ref',
  'log',
]);

const NAMES_A_FILE = 'core\\.(attributes|excludes)file';

/** Git waits for somebody to write to a pipe. */
export async function refusePipes(folder: string, settings?: Setting[]): Promise<void> {
  for (const { key, value } of settings ?? (await readSettings(folder, NAMES_A_FILE))) {
    const path = resolve(folder, value.replace(/^~(?=\/)/, process.env.HOME ?? '~'));
    if (new RegExp(NAMES_A_FILE).test(key) && (await stat(path).catch(() => null))?.isFIFO())
      throw new Error(`${path} is a pipe, which git can't read.`);
  }
}

/** Settings of a single run. As variables, not as `-c`: a filter's name may hold "=". */
export function settingsForRun(settings: ReadonlyMap<string, string>): NodeJS.ProcessEnv {
  const inherited = Number(process.env.GIT_CONFIG_COUNT) || 0;
  const variables = [...settings].flatMap(([key, value], index) => [
    [`GIT_CONFIG_KEY_${inherited + index}`, key],
    [`GIT_CONFIG_VALUE_${inherited + index}`, value],
  ]);
  return { ...Object.fromEntries(variables), GIT_CONFIG_COUNT: String(inherited + settings.size) };
}

async function safeSettings(folder: string, command: string): Promise<NodeJS.ProcessEnv> {
  const found = USES_NO_FILTER.has(command)
    ? []
    : await readSettings(folder, `^(filter\\.|core\\.fsmonitor$|${NAMES_A_FILE}$)`);
  await refusePipes(folder, found);
  const monitor = found.findLast(({ key }) => key === 'core.fsmonitor')?.value ?? '';
  const settings = new Map([
    // "true" is git's own monitor, which is no program of the repository.
    ['core.fsmonitor', String(/^(true|yes|on|1)$/i.test(monitor))],
    ['core.hooksPath', '/dev/null'],
    ['log.showSignature', 'false'],
  ]);
  for (const { key, isOwn } of found) {
    if (!isOwn || !key.startsWith('filter.')) continue;
    settings.set(key, found.findLast((other) => other.key === key && !other.isOwn)?.value ?? '');
  }
  return settingsForRun(settings);
}

/**
 * For runs that nobody asked for, and every read: a project that was only opened must not start the programs that its
 * repository names. The user's own filters, such as LFS, go on working.
 */
export async function gitUnaskedBytes(
  folder: string,
  [command = '', ...args]: readonly string[],
  options?: GitOptions,
): Promise<Buffer> {
  const env = { GIT_ALLOW_PROTOCOL: 'none', ...(await safeSettings(folder, command)), ...options?.env };
  const all = [command, ...(SAFE_OPTIONS[command] ?? []), ...args];
  const run = (more?: GitOptions) =>
    gitBytes(folder, all, { signal: unaskedLimit(), ...options, env, ...more });
  return run().catch(async (failure) => {
    // A partial clone gets a file's old versions from the server when somebody looks at them.
    const lacksObjects =
      env.GIT_ALLOW_PROTOCOL === 'none' && /transport '.*' not allowed/.test(failure.message);
    if (!lacksObjects || !(await mayAskServers(folder))) throw failure;
    return run({ isRemote: true, env: { ...env, ...UNATTENDED } });
  });
}

export const gitUnasked = async (
  folder: string,
  args: readonly string[],
  options?: GitOptions,
): Promise<string> => (await gitUnaskedBytes(folder, args, options)).toString('utf8');

/** The hash that a name stands for; null when it stands for nothing. */
export const resolveRef = (folder: string, ref: string): Promise<string | null> =>
  gitUnasked(folder, ['rev-parse', '--verify', '--quiet', ref]).then(
    (hash) => hash.trim(),
    () => null,
  );
