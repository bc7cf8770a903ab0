import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { readRegistryEntries } from '@pelmor/engine';
import { userDataFolder } from '@pelmor/shell/userDataFolder';
import { readPluginList } from './pluginFiles';

const communityFolder = (...names: string[]) => join(userDataFolder(), 'plugins', 'community', ...names);

export const windowRunnerPath = (id: string) => communityFolder(id, 'runner.js');

/** The community plugins that the window has installed. One without a runner part would leave its blocks unread. */
export const windowPlugins = () =>
  readRegistryEntries(readPluginList(communityFolder('installed.json'), Array.isArray) ?? [])
    .filter(({ id, installedPath }) => installedPath && existsSync(windowRunnerPath(id)))
    .map((record) => ({ ...record, type: 'community' as const }));
