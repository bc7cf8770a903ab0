import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { isRecord, pluginSettingsChannels } from '@pelmor/contract';
import { queueForFile } from '@pelmor/engine/node';
import { registerChannels } from '../ipc/registerChannels';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { changeJson, readJsonOrSetAside } from '../storage/jsonFile';
import { pluginSettingsFile } from './pluginFolders';

type Settings = Record<string, unknown>;

const toSettings = (stored: unknown): Settings => (isRecord(stored) ? stored : {});

/** Queued behind the changes under way, so that a plugin reads what it has just set. */
async function readSettings(pluginId: string): Promise<Settings> {
  const path = pluginSettingsFile(pluginId);
  return toSettings(await queueForFile(path, () => readJsonOrSetAside(path)));
}

/** An undefined value removes the key. */
async function writeSetting(pluginId: string, key: string, value?: unknown): Promise<void> {
  const path = pluginSettingsFile(pluginId);
  // Without a pause before the queue, which keeps the order of the calls.
  mkdirSync(dirname(path), { recursive: true });
  await changeJson(path, (stored) => ({ ...toSettings(stored), [key]: value }), 2);
  windowEventBroadcaster.emitEvent('pluginSettings:changed', pluginId, key, value);
}

export function registerPluginSettings(): void {
  registerChannels(pluginSettingsChannels, {
    'pluginSettings:get': async (_event, pluginId, key) => {
      const settings = await readSettings(pluginId);
      return Object.hasOwn(settings, key) ? settings[key] : undefined;
    },
    'pluginSettings:getAll': (_event, pluginId) => readSettings(pluginId),
    'pluginSettings:set': (_event, pluginId, key, value) => writeSetting(pluginId, key, value),
    'pluginSettings:delete': (_event, pluginId, key) => writeSetting(pluginId, key),
  });
}
