import { mkdirSync } from 'node:fs';
import { isRecord } from '@pelmor/engine';
import { writeFileAtomic } from '@pelmor/engine/node';
import { damagedList, readPluginList, runnerFolder } from './pluginFiles';
import { windowPlugins } from './windowPlugins';

export interface PluginRecord {
  name: string;
  enabled: boolean;
  installedAt?: string;
  /** The version of the downloaded runner part. */
  version?: string;
  /** SHA-256 of the downloaded runner part. */
  digest?: string;
  uninstalled?: boolean;
}

export interface CliPluginsState {
  installedPlugins: Record<string, PluginRecord>;
}

const statePath = () => runnerFolder('plugins.json');

let state: CliPluginsState | undefined;
let recordsOfWindow: PluginRecord[] | undefined;

/** Read once, until `forgetPluginsState`. */
export function readPluginsState(): CliPluginsState {
  state ??= readStateFile();
  return state;
}

export function forgetPluginsState(): void {
  state = undefined;
  recordsOfWindow = undefined;
}

export async function writePluginsState(changed: CliPluginsState): Promise<void> {
  mkdirSync(runnerFolder(), { recursive: true });
  await writeFileAtomic(statePath(), `${JSON.stringify(changed, null, 2)}\n`);
  state = changed;
}

export function recordPluginVersion(id: string, version: string, digest: string): Promise<void> {
  return changeRecord(id, { version, digest });
}

export function setPluginEnabled(id: string, enabled: boolean): Promise<void> {
  return changeRecord(id, { enabled });
}

/** The command's own record, else what the window says of a community plugin. */
export function recordOf(id: string): PluginRecord | undefined {
  return readPluginsState().installedPlugins[id] ?? windowRecords().find(({ name }) => name === id);
}

export function listInstalledPlugins(): PluginRecord[] {
  const { installedPlugins } = readPluginsState();
  const fromWindow = windowRecords().filter(({ name }) => !Object.hasOwn(installedPlugins, name));
  return [...Object.values(installedPlugins), ...fromWindow].filter((record) => !record.uninstalled);
}

function windowRecords(): PluginRecord[] {
  recordsOfWindow ??= windowPlugins().map(({ id, enabled = false, version }) => ({
    name: id,
    enabled,
    version,
  }));
  return recordsOfWindow;
}

function freshRecord(id: string): PluginRecord | undefined {
  forgetPluginsState();
  return readPluginsState().installedPlugins[id];
}

async function changeRecord(id: string, change: Partial<PluginRecord>): Promise<void> {
  const record = freshRecord(id) ?? { name: id, enabled: true, installedAt: new Date().toISOString() };
  const { installedPlugins } = readPluginsState();
  await writePluginsState({
    installedPlugins: { ...installedPlugins, [id]: { ...record, ...change, uninstalled: false } },
  });
}

function readStateFile(): CliPluginsState {
  const file = readPluginList(statePath(), isRecord) ?? {};
  const installedPlugins = file.installedPlugins ?? {};
  if (!isRecord(installedPlugins) || !Object.values(installedPlugins).every(isRecord))
    throw damagedList(statePath(), 'It holds no records of plugins.');
  return { installedPlugins: installedPlugins as unknown as Record<string, PluginRecord> };
}
