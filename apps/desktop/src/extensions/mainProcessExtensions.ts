// Loads and unloads the parts of plugins that run in the core.

import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type ExtensionRecord, enqueue, type MainProcessLoadResult } from '@pelmor/contract';
import { isPlainName, withPluginTimeout } from '@pelmor/engine';
import type { MainProcessPlugin, MainProcessPluginFactory } from '@pelmor/sdk';
import { appLogger, messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { shell } from '../shell';
import { readCoreCache, shippedCorePart } from './corePlugins';
import { createExtensionContext } from './createExtensionContext';
import { extensionManager } from './extensionManager';
import { pluginsDir } from './pluginFolders';

/**
 * Holds one entry for each attempt to load, so a plugin that is reloaded appears again. One
 * without a bundle file leaves no entry.
 */
const mainProcessExtensionResults: MainProcessLoadResult[] = [];
/**
 * Holds only plugins whose `onload` has finished. `release` is kept beside the plugin because
 * unloading must also free its context.
 */
const loadedMainProcessExtensions = new Map<string, { plugin: MainProcessPlugin; release(): void }>();

export const getMainProcessExtensionResults = () => [...mainProcessExtensionResults];

/** Loads and unloads of one plugin never overlap, or one that was disabled during its `onload` would stay. */
const queued = (id: string, task: () => Promise<void>): Promise<void> =>
  enqueue(`core part of ${id}`, task).catch((failure) => {
    // The failure ends here, so the promise never rejects. `pluginsChanged` starts reloads without
    // waiting for them and relies on that.
    appLogger.warn('plugin', `[state] Failed to reload main-process for ${id}`, messageOf(failure));
  });

/**
 * For a core plugin the cache entry decides, and the shipped part is used only without one. Other
 * plugins have a fixed file name in their folder.
 */
async function findMainProcessBundle({
  id,
  type,
  installedPath,
}: ExtensionRecord): Promise<string | undefined> {
  // `find(existsSync)` on a list of one gives the path if the file exists and undefined if not.
  if (type !== 'core') return installedPath && [join(installedPath, 'main-process.js')].find(existsSync);
  const cached = (await readCoreCache()).get(id);
  // A release without a core part must not get the one of the shipped version.
  if (!cached) return shippedCorePart(id);
  // The name comes from a stored list, so it must be a plain one before it becomes part of a path.
  return isPlainName(cached.mainFile)
    ? [pluginsDir('core', id, cached.mainFile)].find(existsSync)
    : undefined;
}

/** A changed file is read afresh: CommonJS is cached by its path, an ES module for good by its address. */
async function importFactory(path: string): Promise<MainProcessPluginFactory> {
  // `createRequire` gives access to the cache that all CommonJS modules of the process share, and
  // `resolve` gives the key under which this file lies in it.
  const { cache, resolve } = createRequire(path);
  delete cache[resolve(path)];
  const { default: exported } = await import(`${pathToFileURL(path)}?load=${randomUUID()}`);
  // An ES module hands over its factory directly as `default`. For CommonJS, `default` is the
  // whole `module.exports`, which may hold the factory under a `default` of its own.
  const factory = exported?.default ?? exported;
  if (typeof factory !== 'function') throw new Error('module has no callable default export');
  return factory;
}

/**
 * Either the plugin ends up in the map together with its `release`, or the context is released and
 * the failure passed on.
 */
async function start(id: string, path: string): Promise<void> {
  const factory = await importFactory(path);
  const { context, release } = createExtensionContext(id);
  try {
    const made = factory(context);
    // Must come before the `in` checks, which throw a less clear error for undefined or null.
    if (!made) throw new Error('The factory of the plugin returned nothing.');
    if ('_setContext' in made) made._setContext(context);
    // Plugins with `_setContext` spell their methods `onLoad` and `onUnload`. The wrapper maps
    // them to the names used here and calls them on `made`, so their `this` stays right.
    const plugin: MainProcessPlugin =
      '_setContext' in made ? { onload: () => made.onLoad(), onunload: () => made.onUnload?.() } : made;
    await withPluginTimeout('load', plugin.onload());
    loadedMainProcessExtensions.set(id, { plugin, release });
  } catch (failure) {
    // No unload will do this later, as the plugin never got into the map.
    release();
    throw failure;
  }
}

/**
 * A failed start becomes a result with `success: false` and isn't thrown, so it is listed and
 * announced to the windows like a successful one.
 */
async function load(record: ExtensionRecord): Promise<void> {
  const { id } = record;
  const path = await findMainProcessBundle(record);
  if (!path) {
    // A plugin that declares no core part is the normal case and passes without a message.
    if (record.mainProcess)
      appLogger.info(
        'plugin',
        `[ExtensionLoader] ${id}: mainProcess=true in manifest but no bundle file found — not yet downloaded or not in this build`,
      );
    return;
  }
  const from = performance.now();
  appLogger.info('plugin', `[ExtensionLoader] ${id}: loading from ${path}`);
  const outcome = await start(id, path).then(
    () => ({ success: true }),
    (failure) => ({ success: false, error: messageOf(failure) }),
  );
  const result = { id, path, ...outcome, duration: performance.now() - from };
  if (result.success)
    appLogger.info('plugin', `[ExtensionLoader] ✓ Loaded main-process extension: ${id}`, result);
  else appLogger.error('plugin', `[ExtensionLoader] Failed to initialize extension ${id}`, result);
  mainProcessExtensionResults.push(result);
  windowEventBroadcaster.emitEvent('coreExtensions:mainProcessLoaded', result);
}

async function unload(id: string): Promise<void> {
  const loaded = loadedMainProcessExtensions.get(id);
  if (!loaded) return;
  // Taken out first, so that a plugin whose `onunload` fails doesn't stay listed as loaded.
  loadedMainProcessExtensions.delete(id);
  try {
    await withPluginTimeout('unload', loaded.plugin.onunload?.());
  } catch (failure) {
    appLogger.error('plugin', `[ExtensionLoader] Error unloading ${id}:`, {}, failure);
  }
  // Comes after `onunload`, which may still need the context, and is reached even if that failed.
  loaded.release();
}

/** Brings the core part in line with the plugin's record, as that is when the turn comes. Never fails. */
export const reloadMainProcessExtension = (id: string): Promise<void> =>
  queued(id, async () => {
    // Does nothing on a first load. On a reload it must come first, or `start` would overwrite the
    // map entry and the old `release` would be lost.
    await unload(id);
    const record = extensionManager.find(id);
    if (record?.enabled) await load(record);
  });

export async function loadMainProcessExtensions(records: ExtensionRecord[]): Promise<void> {
  appLogger.info(
    'plugin',
    `[ExtensionLoader] loadMainProcessExtensions called with ${records.length} extension(s), packaged=${shell.app.isPackaged}`,
  );
  // One after another, and only the ids are used: each record is looked up again when its turn
  // comes.
  for (const { id } of records) await reloadMainProcessExtension(id);
}

export const unloadMainProcessExtension = (id: string): Promise<void> => queued(id, () => unload(id));

export async function unloadMainProcessExtensions(): Promise<void> {
  // The ids are copied first, as each unload removes its entry from the map. Going through the
  // queue lets work already under way for that plugin finish before it.
  for (const id of [...loadedMainProcessExtensions.keys()]) await unloadMainProcessExtension(id);
}
