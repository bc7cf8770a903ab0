import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { GitCloneOptions, GitCloneResult } from '@pelmor/contract';
import type { IpcEvent } from '@pelmor/shell';
import { isNameTaken } from '../disk/pathExists';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { writeProjectMarker } from '../project/projectMarker';
import { getUserSettings } from '../settings/userSettings';
import { suppressWatcherPrefix } from '../watcher/suppressions';
import { projectOf } from '../windows/projectOf';
import { finishBeforeQuitting } from '../windows/unfinishedWork';
import { withCloneLogin } from './cloneCredentials';
import { describeCloneFailure } from './describeCloneFailure';
import { resolveRef } from './gitUnasked';
import { maskUrlSecrets } from './maskUrlSecrets';
import { clearGitRepoListCache } from './repositories';
import { checkedArgument, git } from './runGit';

const PROGRESS = /([A-Z][a-z]+(?: [a-z]+)*): +(\d+)%/g;
/** Its counts may be 401 or 403, which the rules take for a refused login. */
const PROGRESS_LINE = /^(remote: )?(Enumerating|Total|[A-Za-z ]+: +\d+%)/;

async function freeName(parent: string, url: string): Promise<string> {
  const last =
    url
      .replace(/\.git$/, '')
      .split(/[/\\]/)
      .at(-1) ?? '';
  // A folder called ".git" would make the stranger's files the project's git configuration.
  const base = /^(\.git)?$/i.test(last) ? 'repo' : last;
  let name = base;
  for (let counter = 1; await isNameTaken(join(parent, name)); counter += 1) name = `${base}-${counter}`;
  return name;
}

function reportProgress({ page }: IpcEvent, text: string): void {
  const [, stage, percentage] = [...text.matchAll(PROGRESS)].at(-1) ?? [];
  if (stage && !page.isDestroyed()) page.send('git:clone:progress', { stage, progress: Number(percentage) });
}

const lacksOnlyFiles = (text: string): boolean =>
  text.includes('Clone succeeded, but checkout failed') ||
  (text.includes('git-lfs') && text.includes('command not found'));

/** Into a free folder of the project; without a project, as a new one. */
export async function cloneRepository(
  event: IpcEvent,
  url: string,
  options: GitCloneOptions = {},
): Promise<GitCloneResult> {
  const project = projectOf(event);
  const parent = project || getUserSettings().projects.default_directory;
  await mkdir(parent, { recursive: true });
  const name = await freeName(parent, url);
  const clonedPath = join(parent, name);
  let lfsWarning = false;
  suppressWatcherPrefix(clonedPath, true);
  try {
    const cloning = withCloneLogin(url, options, ({ url: address, settings, env }) =>
      git(parent, [...settings, 'clone', '--no-local', '--progress', '--', checkedArgument(address), name], {
        env,
        isRemote: true,
        pathPatterns: true,
        onError: (text) => reportProgress(event, text),
      }),
    );
    await finishBeforeQuitting(`cloning ${name}`, cloning);
  } catch (failure) {
    const lines = maskUrlSecrets(messageOf(failure)).split(/[\r\n]+/);
    const error = lines.filter((line) => !PROGRESS_LINE.test(line)).join('\n');
    lfsWarning = lacksOnlyFiles(error);
    if (!lfsWarning) {
      appLogger.error('git', 'clone failed', { error });
      throw new Error(describeCloneFailure(error, options));
    }
  } finally {
    suppressWatcherPrefix(clonedPath, false);
  }
  if (project) {
    clearGitRepoListCache(project);
    // The watcher has kept the new folder to itself.
    windowEventBroadcaster.emitEvent('files:tree:changed');
  } else {
    await writeProjectMarker(clonedPath, { project: name }).catch((failure) =>
      appLogger.warn('git', 'The clone could not be marked as a project', messageOf(failure)),
    );
  }
  const emptyRepo = (await resolveRef(clonedPath, 'HEAD')) === null;
  return { clonedPath, clonedInPlace: false, isNewProject: !project, lfsWarning, emptyRepo };
}
