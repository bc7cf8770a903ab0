/*
 * Builds the `pelmor run` command that matches the environment active in the window, and copies
 * commands to the clipboard. `useRunCommand` feeds the loaded environments and the project to
 * `environmentOptions`, then quotes each resulting word for the shell. The options themselves stay
 * unquoted, so other users of them have to quote too.
 */
import type { EnvLoadResult } from '@pelmor/contract';
import { DEFAULT_PROFILE, nestedEnvKey, profileFileNames } from '@pelmor/engine';
import { toast } from 'sonner';
import { quoteForShell } from '../document-header/quoteForShell';
import { useEnvironments } from '../environment/environmentQueries';
import { markGettingStartedStep } from '../getting-started/useGettingStartedStore';
import { relativePath } from '../helpers/paths';
import { useActiveProject } from '../project/useAppState';

export const AGENT_COMMAND = 'pelmor agent';

/** The options with which `pelmor run` takes the variables that the window sends with. */
export function environmentOptions(
  { activeEnv, order, profileFile, sourcePaths = {}, sourceProfiles = {} }: EnvLoadResult,
  project: string | null,
): string[] {
  // Dotenv files come first: `/p/.env.ci` in project `/p` gives `.env.ci`, which needs no
  // environment name.
  const dotenv = relativePath(project, activeEnv ?? '');
  if (dotenv) return ['--env', dotenv];
  if (!activeEnv) return profileFile ? ['--env', profileFile] : [];
  const folder = sourcePaths[activeEnv];
  if (folder !== undefined) {
    const profile = sourceProfiles[activeEnv] ?? DEFAULT_PROFILE;
    // The key with an empty name is exactly the prefix to cut: `shop::ci/` is 9 long, so
    // `shop::ci/local` leaves `local`.
    const name = activeEnv.slice(nestedEnvKey(folder, profile, '').length);
    return ['--env', `${folder}/${profileFileNames(profile).publicFile}`, '--environment', name];
  }
  if (!profileFile) return [];
  // A name alone finds the first environment that has it, at any depth.
  const isDeeperToo = order.some((key) => key.endsWith(`.${activeEnv}`));
  return ['--env', profileFile, '--environment', isDeeperToo ? `/${activeEnv}` : activeEnv];
}

/**
 * An empty word fails the pattern as well and gets quotes.
 */
const quoted = (word: string) => (/^[\w./-]+$/.test(word) ? word : quoteForShell(word, 'sh'));

/** For a terminal in the project's folder. */
export function useRunCommand(): string {
  const { data } = useEnvironments();
  const project = useActiveProject();
  // Until the environments have loaded, the command comes without options.
  const options = data ? environmentOptions(data, project) : [];
  return ['pelmor run ./ --bail', ...options.map(quoted)].join(' ');
}

export async function copyRunnerCommand(command: string, successText: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(command);
  } catch {
    // Leaves before the step is marked, so a failed copy doesn't count as progress.
    return void toast.error("Couldn't copy to the clipboard");
  }
  toast.success(successText);
  markGettingStartedStep('outside');
}
