import { basename, dirname, resolve } from 'node:path';
import type { GitConflictFile } from '@pelmor/contract';
import {
  applyChoicesByIndex,
  type ConflictChoice,
  findOpenMarkers,
  hunksOf,
  keepBothWhereSafe,
  parseConflictMarkers,
} from '@pelmor/document';
import { digestOf, pathInside, readForChange, refuseLinkOut } from '@pelmor/engine/node';
import { readWorkingTreeBlob } from '../disk/blobInfo';
import { writeText } from '../disk/writeText';
import { dedupeInFlight } from './dedupeInFlight';
import { gitUnasked } from './gitUnasked';
import { readStatus } from './readStatus';
import { git } from './runGit';
import { stagePaths } from './staging';

const BINARY_CONFLICT_MESSAGE =
  'This is a binary file, so it cannot be resolved as text. Keep the Current or the Incoming version instead.';

/** Refuses what could not be written back as it came, and a link: the other side of the merge may have set it. */
export async function readConflictedText(repository: string, file: string): Promise<string> {
  const path = resolve(repository, file);
  if (!pathInside(repository, path)) throw new Error(`"${file}" lies outside the repository.`);
  await refuseLinkOut(repository, path);
  const { exists, binary } = await readWorkingTreeBlob(repository, file);
  if (exists && binary) throw new Error(BINARY_CONFLICT_MESSAGE);
  const text = await readForChange(path);
  if (text === null) throw new Error(`${basename(path)} does not exist any more.`);
  return text;
}

async function readConflictFile(repository: string, file: string): Promise<GitConflictFile> {
  const text = await readConflictedText(repository, file).catch(() => '');
  const sections = hunksOf(parseConflictMarkers(text)).map(({ current, incoming, base, index }) => ({
    current: current.join('\n'),
    incoming: incoming.join('\n'),
    base: base?.lines.length ? base.lines.join('\n') : null,
    index,
  }));
  return { file, sections, hasConflict: sections.length > 0 };
}

export const getConflicts = dedupeInFlight(async (repository: string) => {
  const { conflicted } = await readStatus(repository);
  return Promise.all(conflicted.map((file) => readConflictFile(repository, file)));
});

export const isInConflict = (path: string): Promise<boolean> =>
  gitUnasked(dirname(path), ['ls-files', '--unmerged', '--', basename(path)]).then(
    (unmerged) => unmerged !== '',
    () => false,
  );

/** Without an index, every conflict of the file. It is staged once no marker is left. */
export async function resolveConflict(
  repository: string,
  file: string,
  choice: ConflictChoice,
  index?: number | null,
): Promise<{ resolved: boolean }> {
  const loaded = await readConflictedText(repository, file);
  const side = choice === 'current' || choice === 'incoming' ? choice : 'both';
  const indices = hunksOf(parseConflictMarkers(loaded))
    .map((hunk) => hunk.index)
    .filter((place) => (index ?? place) === place);
  const both = side === 'both' && file.endsWith('.pelm') && keepBothWhereSafe(loaded, indices);
  const text = both || applyChoicesByIndex(loaded, new Map(indices.map((place) => [place, side])), false);
  await writeText(resolve(repository, file), text, await digestOf(loaded));
  const resolved = findOpenMarkers(text).length === 0;
  if (resolved) await stagePaths(repository, [file]);
  return { resolved };
}

export async function saveResolvedFile(
  repository: string,
  file: string,
  text: string,
  loadedHash?: string,
): Promise<void> {
  // After staging has failed, the text is there already, and the hash is that of the text before it.
  const isWritten = (await readConflictedText(repository, file)) === text;
  if (!isWritten) await writeText(resolve(repository, file), text, loadedHash);
  await stagePaths(repository, [file]);
}

const SUBMODULE = '160000';

/** Keeps one whole version. Only the index can tell a side that deleted the file from a conflict that is over. */
export async function resolveBinaryConflict(repository: string, file: string, side: string): Promise<void> {
  const listed = await gitUnasked(repository, ['ls-files', '--unmerged', '-z', '--', file]);
  const versions = [...listed.matchAll(/(\d+) (\w+) (\d)\t([^\0]*)\0/g)].flatMap(
    ([, mode = '', commit = '', stage, path]) => (path === file ? { mode, commit, stage } : []),
  );
  if (versions.length === 0) throw new Error(`${basename(file)} is not in conflict any more.`);
  const [stage, option] = side === 'current' ? ['2', '--ours'] : ['3', '--theirs'];
  const version = versions.find((one) => one.stage === stage);
  if (!version) await git(repository, ['rm', '--quiet', '--', file]);
  else if (version.mode === SUBMODULE) await keepSubmodule(repository, file, version.commit);
  else {
    await git(repository, ['checkout', option, '--', file]);
    await git(repository, ['add', '--', file]);
  }
}

/** Checking out a side leaves a submodule's folder alone, and adding it would stage what is there. */
async function keepSubmodule(repository: string, file: string, commit: string): Promise<void> {
  await git(repository, ['update-index', '--cacheinfo', `${SUBMODULE},${commit},${file}`]);
  // Without the commit or with edits in the way, the folder stays, and shows as changed.
  await git(repository, ['submodule', 'update', '--checkout', '--no-fetch', '--', file]).catch(() => {});
}
