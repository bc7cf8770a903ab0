/*
 * Finds the installed shells and turns a configured value into the one to start. Detection asks
 * the system only through `PlatformFacts`, and the list for the real machine is cached until a
 * refresh. The order of that list has a meaning, since its first entry is the fallback when no
 * preferred shell is found. Resolving always gives a profile, and reports a value it couldn't
 * follow beside it.
 */
import { lstatSync, readFileSync } from 'node:fs';
import { posix, win32 } from 'node:path';
import type { ShellProfile } from '@pelmor/contract';

/** What detection reads about the machine. */
export interface PlatformFacts {
  platform: string;
  env: Record<string, string | undefined>;
  exists(path: string): boolean;
  readFile(path: string): string | null;
}

/**
 * These get `-l` when they are started from a path; others, such as `pwsh`, get no arguments.
 */
const LOGIN_SHELLS = ['bash', 'zsh', 'sh', 'ksh', 'mksh', 'dash', 'fish', 'tcsh', 'csh', 'nu'];
const EXTRA_SHELL_NAMES = ['fish', 'nu', 'pwsh', 'xonsh', 'elvish'];
/**
 * Searched after PATH, because an app started from the desktop may have a PATH without them.
 */
const EXTRA_SHELL_DIRS = ['/opt/homebrew/bin', '/usr/local/bin', '/usr/bin', '/bin'];
const SHELL_DISPLAY_NAMES = new Map([
  ['pwsh', 'PowerShell'],
  ['nu', 'Nushell'],
]);

function attempt<Result>(read: () => Result): Result | null {
  try {
    return read();
  } catch {
    return null;
  }
}

const thisMachine: PlatformFacts = {
  platform: process.platform,
  env: process.env,
  // `lstat` looks at the entry itself, so an app alias in WindowsApps counts even where its target
  // can't be followed. A folder or a dangling link counts too.
  exists: (path) => attempt(() => lstatSync(path)) !== null,
  readFile: (path) => attempt(() => readFileSync(path, 'utf8')),
};

/**
 * The win32 variant splits at both slashes, so `/bin/zsh` gives `zsh` and `C:\x\nu.exe` gives
 * `nu`.
 */
const shellBaseName = (path: string): string => win32.basename(path).replace(/\.exe$/i, '');

function shellProfileFromPath(path: string): ShellProfile {
  const id = shellBaseName(path);
  return { id, name: SHELL_DISPLAY_NAMES.get(id) ?? id, path, args: LOGIN_SHELLS.includes(id) ? ['-l'] : [] };
}

function detectUnixShells({ env, exists, readFile }: PlatformFacts): ShellProfile[] {
  const folders = [...(env.PATH ?? '').split(':').filter(Boolean), ...EXTRA_SHELL_DIRS];
  // The order decides which path wins for an id: the user's own shell, then the system's list,
  // then the extra names.
  const candidates = [
    env.SHELL ?? '',
    ...(readFile('/etc/shells') ?? '').split('\n').map((line) => line.trim()),
    ...EXTRA_SHELL_NAMES.flatMap((name) => folders.map((folder) => posix.join(folder, name))),
  ];
  // The test for an absolute path also removes empty lines, comments and bare names like `sh`.
  const found = candidates.filter((path) => posix.isAbsolute(path) && exists(path)).map(shellProfileFromPath);
  // Keeps the first profile of an id: with `/bin/zsh` before `/usr/bin/zsh`, only the former
  // stays.
  return found.filter((profile) => found.find(({ id }) => id === profile.id) === profile);
}

function detectWindowsShells({ env, exists }: PlatformFacts): ShellProfile[] {
  const system = `${env.SystemRoot ?? env.SYSTEMROOT ?? 'C:\\Windows'}\\System32`;
  const programs = env.ProgramFiles ?? 'C:\\Program Files';
  const programs86 = env['ProgramFiles(x86)'] ?? 'C:\\Program Files (x86)';
  // A folder that is undefined or empty gives no candidate, so a missing LOCALAPPDATA needs no
  // check of its own.
  const below = (path: string, ...folders: (string | undefined)[]) =>
    folders.flatMap((folder) => (folder ? win32.join(folder, path) : []));
  const local = env.LOCALAPPDATA;
  const pwshFolders = [
    `${programs}\\PowerShell\\7`,
    `${programs}\\PowerShell\\7-preview`,
    ...(env.PATH ?? env.Path ?? '').split(';'),
  ];
  // Ids are fixed here, as the file name would make Git Bash a plain `bash`. Rows are in list
  // order, and candidates in order of preference.
  const rows: [id: string, name: string, candidates: string[], args?: string[]][] = [
    ['pwsh', 'PowerShell', below('pwsh.exe', ...pwshFolders, local && `${local}\\Microsoft\\WindowsApps`)],
    ['powershell', 'Windows PowerShell', below('WindowsPowerShell\\v1.0\\powershell.exe', system)],
    ['cmd', 'Command Prompt', [env.ComSpec ?? '', ...below('cmd.exe', system)]],
    [
      'gitbash',
      'Git Bash',
      below('Git\\bin\\bash.exe', programs, programs86, local && `${local}\\Programs`),
      ['--login', '-i'],
    ],
    ['wsl', 'WSL', below('wsl.exe', system)],
  ];
  return rows.flatMap(([id, name, candidates, args = []]) => {
    const path = candidates.find((candidate) => candidate && exists(candidate));
    return path ? { id, name, path, args } : [];
  });
}

export const detectShells = (facts: PlatformFacts): ShellProfile[] =>
  facts.platform === 'win32' ? detectWindowsShells(facts) : detectUnixShells(facts);

let detected: ShellProfile[] | undefined;

export function listShellProfiles(refresh = false): ShellProfile[] {
  // An empty result is cached as well, so a machine without shells isn't searched again until a
  // refresh.
  if (refresh || !detected) detected = detectShells(thisMachine);
  return detected;
}

function pickDefaultShell(shells: ShellProfile[], { platform, env }: PlatformFacts): ShellProfile {
  const usual = platform === 'darwin' ? 'zsh' : 'bash';
  const preferred =
    platform === 'win32' ? ['pwsh', 'powershell', 'cmd'] : [shellBaseName(env.SHELL ?? ''), usual, 'sh'];
  // Preferred ids come first and the whole list after them. On macOS without SHELL, a list of bash
  // and zsh gives zsh.
  const [found] = [...preferred.flatMap((wanted) => shells.filter(({ id }) => id === wanted)), ...shells];
  if (found) return found;
  // Nothing was detected, so this is a guess whose existence isn't checked.
  return platform === 'win32'
    ? { id: 'powershell', name: 'Windows PowerShell', path: 'powershell.exe', args: [] }
    : shellProfileFromPath(`/bin/${usual}`);
}

/** The shell for a setting or a tab's own choice: an id or a path. `unavailable` is a value that names none. */
export function resolveShellProfile(
  configured = '',
  facts = thisMachine,
  shells = listShellProfiles(),
): { profile: ShellProfile; unavailable?: string } {
  const value = configured.trim();
  const known = shells.find(({ id }) => id === value);
  if (known) return { profile: known };
  const isWindows = facts.platform === 'win32';
  // Only an absolute path is tried as a file. A bare `fish` that wasn't detected falls through and
  // is reported as unavailable.
  if ((isWindows ? win32 : posix).isAbsolute(value) && facts.exists(value)) {
    // The whole path becomes the id, so it can't be mistaken for a detected shell with the same
    // file name. On Windows the login argument is dropped.
    const profile = { ...shellProfileFromPath(value), id: value };
    return { profile: isWindows ? { ...profile, name: shellBaseName(value), args: [] } : profile };
  }
  // An empty value means that no choice was made, so nothing is reported.
  return { profile: pickDefaultShell(shells, facts), ...(value && { unavailable: value }) };
}
