import { existsSync, mkdirSync } from 'node:fs';
import { isRecord } from '@pelmor/engine';
import { writeFileAtomic } from '@pelmor/engine/node';
import { readJsonFile, runnerFolder } from './pluginFiles';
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
  state ??= readStateFile() ?? { installedPlugins: {} };
  return state;
}

export function forgetPluginsState(): void {
  state = undefined;
  recordsOfWindow = undefined;
}

export async function writePluginsState(changed: CliPluginsState): Promise<void> {
  if (!readStateFile() && existsSync(statePath())) {
    throw new Error(`${statePath()} can't be read as JSON, so it wasn't changed. Mend it or remove it.`);
  }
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

function readStateFile(): CliPluginsState | undefined {
  const file = readJsonFile(statePath());
  if (!isRecord(file) || !isRecord(file.installedPlugins)) return undefined;
  const records = Object.entries(file.installedPlugins).filter(([, record]) => isRecord(record));
  return { installedPlugins: Object.fromEntries(records) as unknown as Record<string, PluginRecord> };
}
