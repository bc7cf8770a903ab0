import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { isPlainName, isRecord } from '@pelmor/engine';
import { digestOf } from '@pelmor/engine/node';
import {
  downloadedRunnerPath,
  readJsonFile,
  shippedRunnerPath,
  shippedRunnersFolder,
  windowListPath,
} from './pluginFiles';
import { forgetPluginsState, type PluginRecord, recordOf as storedRecordOf } from './pluginsState';
import { windowPlugins, windowRunnerPath } from './windowPlugins';

export interface RunnerPart {
  path: string;
  version?: string;
  /** Of a downloaded part, which an update replaces under the same path. */
  digest?: string;
  /** Comes from our own build. */
  isShipped?: boolean;
}

/** What every request needs, so it can't be switched off. */
export const baseRunnerId = 'pelmor-request-blocks';

const foundParts = new Map<string, Promise<RunnerPart | undefined>>();
let shippedVersions: Record<string, unknown> | undefined;
let offInWindow: unknown[] | undefined;

/**
 * The newer one of the downloaded runner part and the one that was shipped, or installed in the window; looked up
 * once, until `forgetRunnerParts`.
 */
export function findRunnerPart(id: string): Promise<RunnerPart | undefined> {
  const found = foundParts.get(id) ?? chooseRunnerPart(id);
  foundParts.set(id, found);
  return found;
}

export function forgetRunnerParts(): void {
  foundParts.clear();
  forgetPluginsState();
}

async function chooseRunnerPart(id: string): Promise<RunnerPart | undefined> {
  const record = recordOf(id);
  if (!isPlainName(id) || record?.uninstalled) return undefined;
  const shipped = isFilled(shippedRunnerPath(id))
    ? { path: shippedRunnerPath(id), version: shippedVersion(id), isShipped: true }
    : await findWindowPart(id);
  const downloaded = await findDownloadedPart(id, record);
  if (!shipped || !downloaded) return downloaded ?? shipped;
  if (!shipped.version || !downloaded.version) return downloaded;
  return (await isNewerVersion(shipped.version, downloaded.version)) ? shipped : downloaded;
}

export async function isRunnerPresent(id: string): Promise<boolean> {
  return (await findRunnerPart(id)) !== undefined;
}

/** The version whose blocks the plugin understands; a plugin without a runner part has one too. */
export async function installedRunnerVersion(id: string): Promise<string | undefined> {
  const record = recordOf(id);
  if (record?.uninstalled) return undefined;
  return (await findRunnerPart(id))?.version ?? shippedVersion(id) ?? record?.version;
}

export function isCorePluginEnabled(id: string): boolean {
  const record = recordOf(id);
  if (record) return record.enabled !== false;
  offInWindow ??= (['disabled', 'uninstalled'] as const)
    .map((list) => readJsonFile(windowListPath(list)))
    .filter(Array.isArray)
    .flat();
  return id === baseRunnerId || !offInWindow.includes(id);
}

export async function pluginVersionInfo(
  id: string,
): Promise<{ version: string; enabled: boolean } | undefined> {
  const version = await installedRunnerVersion(id);
  return version === undefined ? undefined : { version, enabled: isCorePluginEnabled(id) };
}

/** By semantic version order; a version that doesn't read as one is never newer. */
export async function isNewerVersion(version: string, other: string): Promise<boolean> {
  const { parse, compare } = await import('semver');
  const [left, right] = [parse(version), parse(other)];
  return left !== null && (right === null || compare(left, right) > 0);
}

async function findDownloadedPart(
  id: string,
  record: PluginRecord | undefined,
): Promise<RunnerPart | undefined> {
  const path = downloadedRunnerPath(id);
  if (!isFilled(path)) return undefined;
  if (record?.digest && (await digestOf(readFileSync(path))) !== record.digest) {
    console.warn(`  [plugins] ${path} was changed after it was downloaded, so it isn't run`);
    return undefined;
  }
  return { path, version: record?.version, digest: record?.digest };
}

async function findWindowPart(id: string): Promise<RunnerPart | undefined> {
  const plugin = windowPlugins().find((other) => other.id === id);
  if (!plugin) return undefined;
  const path = windowRunnerPath(id);
  return { path, version: plugin.version, digest: await digestOf(readFileSync(path)) };
}

function recordOf(id: string): PluginRecord | undefined {
  const record = storedRecordOf(id);
  return id === baseRunnerId && record ? { ...record, enabled: true, uninstalled: false } : record;
}

function shippedVersion(id: string): string | undefined {
  if (!shippedVersions) {
    const versions = readJsonFile(join(shippedRunnersFolder, 'versions.json'));
    shippedVersions = isRecord(versions) ? versions : {};
  }
  const version = shippedVersions[id];
  return typeof version === 'string' ? version : undefined;
}

function isFilled(path: string): boolean {
  const file = statSync(path, { throwIfNoEntry: false });
  return Boolean(file?.isFile() && file.size > 0);
}
