// A plugin is replaced whole or not at all. Its new files are staged in `plugins/staging/<name>/new`; `plan.json` is
// written beside them last, and from then on the swap is finished, if need be by the next start. A download leaves
// `begun.json` there first, so that the next start can tell of one that was killed.
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { ExtensionRecord } from '@pelmor/contract';
import { writeFileAtomic, writeFilesAtomic } from '@pelmor/engine/node';
import { appLogger } from '../../log/appLogger';
import { reasonOf } from '../../log/reasonOf';
import { windowEventBroadcaster } from '../../log/windowEventBroadcaster';
import { saveCommunityPlugin } from '../communityPlugins';
import { type CacheEntry, saveCoreCacheEntry } from '../corePlugins';
import { communityFolder, coreFolder, pluginsDir, readJsonIfValid } from '../pluginFolders';

/** By file name; one without content isn't part of the plugin. */
export type PluginFiles = Record<string, string | Buffer | undefined>;

type Plan = { record: ExtensionRecord } | { coreId: string; entry: CacheEntry };

const folderOf = (plan: Plan) =>
  'record' in plan ? communityFolder(plan.record.id) : coreFolder(plan.coreId);

/** Takes up wherever an earlier attempt was killed. When it fails, the old files are back. */
async function swap(stage: string, plan: Plan): Promise<void> {
  const [folder, fresh, old] = [folderOf(plan), join(stage, 'new'), join(stage, 'old')];
  try {
    if (existsSync(fresh)) {
      await mkdir(dirname(folder), { recursive: true });
      if (existsSync(folder)) await rename(folder, old);
      await rename(fresh, folder);
    }
    await ('record' in plan ? saveCommunityPlugin(plan.record) : saveCoreCacheEntry(plan.coreId, plan.entry));
  } catch (failure) {
    if (!existsSync(fresh)) await rename(folder, fresh);
    if (existsSync(old)) await rename(old, folder);
    throw failure;
  }
}

async function removeStage(stage: string): Promise<void> {
  // These first: what is done isn't told of, and half of the staged files must never be swapped in.
  for (const name of ['begun.json', 'plan.json']) await rm(join(stage, name), { force: true });
  await rm(stage, { recursive: true, force: true }).catch(() => {});
}

const newStage = () => pluginsDir('staging', randomUUID());

/** Runs an install that downloads. `install` hands the stage on to `replacePlugin`. */
export async function stageDownload<Result>(
  { name, version }: { name: string; version: string },
  install: (stage: string) => Promise<Result>,
): Promise<Result> {
  const stage = newStage();
  try {
    await mkdir(stage, { recursive: true });
    await writeFileAtomic(join(stage, 'begun.json'), JSON.stringify({ name, version }));
    return await install(stage);
  } finally {
    await removeStage(stage);
  }
}

/** Call it within `extensionManager.change`. */
export async function replacePlugin(plan: Plan, files: PluginFiles, stage = newStage()): Promise<void> {
  try {
    await mkdir(join(stage, 'new'), { recursive: true });
    await writeFilesAtomic(
      Object.entries(files).flatMap(([name, data]) =>
        data === undefined ? [] : { path: join(stage, 'new', name), data },
      ),
    );
    await writeFileAtomic(join(stage, 'plan.json'), JSON.stringify(plan));
    await swap(stage, plan);
  } finally {
    await removeStage(stage);
  }
}

function tellInterrupted(begun: unknown, outcome: string, description: string): void {
  const { name, version } = begun as { name: string; version: string };
  windowEventBroadcaster.warn({ title: `${name} ${version} ${outcome}`, description, duration: 12_000 });
}

const tellFailed = (begun: unknown, reason: string) =>
  tellInterrupted(
    begun,
    'was not installed',
    `${reason} Nothing was changed. Install it again in the Extensions panel.`,
  );

export async function finishInterruptedInstalls(): Promise<void> {
  for (const name of await readdir(pluginsDir('staging')).catch(() => [])) {
    const stage = pluginsDir('staging', name);
    const [plan, begun] = await Promise.all(
      ['plan.json', 'begun.json'].map((file) => readJsonIfValid(join(stage, file))),
    );
    try {
      if (plan) await swap(stage, plan as Plan).finally(() => removeStage(stage));
      else await removeStage(stage);
      if (begun && plan)
        tellInterrupted(
          begun,
          'is now installed',
          'Pelmor ended during the install, and finished it just now.',
        );
      else if (begun) tellFailed(begun, 'Pelmor ended during the download.');
    } catch (failure) {
      appLogger.error('plugin', 'An interrupted install could not be finished', { stage }, failure);
      if (begun) tellFailed(begun, reasonOf(failure));
    }
  }
}
