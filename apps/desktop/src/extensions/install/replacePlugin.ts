// A plugin is replaced whole or not at all. Its new files are staged in `plugins/staging/<name>/new`; `plan.json` is
// written beside them last, and from then on the swap is finished, if need be by the next start.
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { ExtensionRecord } from '@pelmor/contract';
import { writeFileAtomic, writeFilesAtomic } from '@pelmor/engine/node';
import { appLogger } from '../../log/appLogger';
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
  // The plan first: half of the staged files must never be swapped in.
  await rm(join(stage, 'plan.json'), { force: true });
  await rm(stage, { recursive: true, force: true }).catch(() => {});
}

/** Call it within `extensionManager.change`. */
export async function replacePlugin(plan: Plan, files: PluginFiles): Promise<void> {
  const stage = pluginsDir('staging', randomUUID());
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

export async function finishInterruptedInstalls(): Promise<void> {
  for (const name of await readdir(pluginsDir('staging')).catch(() => [])) {
    const stage = pluginsDir('staging', name);
    try {
      const plan = await readJsonIfValid(join(stage, 'plan.json'));
      if (plan) await swap(stage, plan as Plan).finally(() => removeStage(stage));
      else await removeStage(stage);
    } catch (failure) {
      appLogger.error('plugin', 'An interrupted install could not be finished', { stage }, failure);
    }
  }
}
