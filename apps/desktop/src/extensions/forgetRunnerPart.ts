import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '@pelmor/engine';
import { shell } from '../shell';
import { changeJson } from '../storage/jsonFile';
import { checkedPluginId } from './pluginFolders';

/** What `pelmor plugin` has downloaded or switched on would go on changing the requests of `pelmor run`. */
export async function forgetRunnerPart(id: string): Promise<void> {
  const folder = join(shell.app.paths.home, '.pelmor');
  const forget = (stored: unknown) => {
    const plugins = isRecord(stored) && isRecord(stored.installedPlugins) ? stored.installedPlugins : {};
    if (!Object.hasOwn(plugins, id)) return undefined;
    return { ...(stored as object), installedPlugins: { ...plugins, [id]: undefined } };
  };
  // The list first: a plugin that is listed without its part fails every run.
  await changeJson(join(folder, 'plugins.json'), forget, 2);
  await rm(join(folder, 'extensions', checkedPluginId(id)), { recursive: true, force: true });
}
