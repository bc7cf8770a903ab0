// What users can run themselves, where the application may not.
import { dirname } from 'node:path';
import { cliLauncherPath, cliLinkPath } from './cliPaths';

/** One word for a POSIX shell; between double quotes, a `$` would expand. */
export const shellWord = (text: string): string => `'${text.replaceAll("'", "'\\''")}'`;

export const linkCommand = (): string =>
  `sudo ln -sf ${shellWord(cliLauncherPath())} ${shellWord(cliLinkPath())}`;

export const unlinkCommand = (): string => `sudo rm ${shellWord(cliLinkPath())}`;

export const powerShellLines = (): string[] => [
  '$userPath = [Environment]::GetEnvironmentVariable("Path", "User")',
  `[Environment]::SetEnvironmentVariable("Path", "$userPath;${dirname(cliLauncherPath()).replace(/[`$"“”„]/g, '`$&')}", "User")`,
];
