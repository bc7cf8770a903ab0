import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { messageOf } from '@pelmor/contract';
import { HookRegistry, isRecord, RequestOrchestrator } from '@pelmor/engine';
import type { RunnerPlugin, RunnerPluginFactory } from '@pelmor/sdk';
import { importVersion, loadBundle } from '../bundleLoader';
import { hideSecrets } from '../document/knownSecrets';
import { clearBlockRegistrations, registerBlockOwners } from './blockSchemas';
import { callPlugin } from './callPlugin';
import { listCommunityPlugins, listCoreRunners } from './coreRunners';
import { createPluginContext, type RunnerPrimitives } from './createPluginContext';
import { loadFailures } from './loadFailures';
import { capabilitiesIn, downloadedRunnerPath } from './pluginFiles';
import { listInstalledPlugins, recordOf } from './pluginsState';
import { knownRegistryEntries, type RegistryEntry } from './registryEntries';
import {
  baseRunnerId,
  findRunnerPart,
  forgetRunnerParts,
  isCorePluginEnabled,
  type RunnerPart,
} from './runnerParts';

interface FoundPart {
  id: string;
  part: RunnerPart;
}

let loadedIds: string[] | undefined;

/** Fails while they are being loaded: a request would leave without those that come later. */
export function loadedPlugins(): string[] {
  if (loadedIds) return loadedIds;
  throw new Error('A plugin can run documents in its hooks, but not while plugins are being loaded.');
}

/** Replaces all that plugins have registered in this process, so no request may be running. */
export async function loadActivePlugins(
  primitives: RunnerPrimitives,
  verbose = false,
  skip: ReadonlySet<string> = new Set(),
): Promise<string[]> {
  loadedIds = undefined;
  RequestOrchestrator.getInstance().clear();
  HookRegistry.getInstance().clearAll();
  clearBlockRegistrations();
  forgetRunnerParts();
  loadFailures.clear();

  const entries = knownRegistryEntries();
  const notice = (text: string) => verbose && console.log(`  [plugins] ${text}`);
  const warning = (text: string) => verbose && console.warn(`  [plugins] ${text}`);
  const toLoad: FoundPart[] = [];

  const coreRunners = listCoreRunners(entries);
  for (const { name: id } of coreRunners) {
    if (skip.has(id) && id !== baseRunnerId) {
      notice(`Skipping plugin (--no-scripts): ${id}`);
    } else if (!isCorePluginEnabled(id)) {
      notice(`Skipping disabled core plugin: ${id}`);
    } else {
      const part = await findRunnerPart(id);
      if (part) toLoad.push({ id, part });
      else {
        console.log(`  [plugins] "${id}" not installed — run: pelmor plugin install ${id}`);
        // A registry may list plugins that came after this version.
        if (recordOf(id)) loadFailures.set(id, missingPart);
      }
    }
  }

  const coreIds = new Set(coreRunners.map((runner) => runner.name));
  const communityIds = new Set(listCommunityPlugins(entries).map((plugin) => plugin.id));
  for (const { name: id, enabled, version } of listInstalledPlugins()) {
    if (coreIds.has(id) || !enabled || skip.has(id)) continue;
    const part = await findRunnerPart(id);
    // Nothing was downloaded: it was the window's, which has it no more.
    if (!part && !version) {
      console.warn(`  [plugins] "${id}" isn't installed in the window any more, so it is left out.`);
      continue;
    }
    if (!communityIds.has(id)) {
      warning(`Unknown plugin "${id}" — not in community catalogue, skipping`);
      loadFailures.set(id, 'The plugin registry lists it no more.');
    } else if (!part) {
      warning(`Community plugin "${id}" has no runner.js — run: pelmor plugin install ${id}`);
      loadFailures.set(id, missingPart);
    } else toLoad.push({ id, part });
  }

  const modules = await Promise.allSettled(toLoad.map(importRunnerPart));
  const loaded: string[] = [];
  for (const [index, { id, part }] of toLoad.entries()) {
    try {
      const module = modules[index];
      if (module?.status !== 'fulfilled') throw module?.reason;
      const factory = findFactory(module.value);
      if (!factory) throw new Error('It exports no function.');
      const load = async () => {
        const context = createPluginContext(id, part.isShipped === true, verbose, primitives);
        const plugin: RunnerPlugin | undefined = await factory(context);
        await plugin?.onload?.();
      };
      await (part.isShipped ? load() : callPlugin(id, 'load', load));
      notice(`Loaded plugin: ${id}`);
      loaded.push(id);
    } catch (error) {
      console.warn(`  [plugins] Failed to load "${id}": ${hideSecrets(messageOf(error))}`);
      loadFailures.set(id, messageOf(error));
    }
  }
  registerBlockOwners(entries.map((entry) => ({ ...entry, capabilities: capabilitiesOf(entry, toLoad) })));
  loadedIds = loaded;
  return loaded;
}

const missingPart = 'Its part for the command line is missing or was changed.';

/** A registry needn't say what the manifest of an installed plugin does. */
function capabilitiesOf({ id, capabilities }: RegistryEntry, parts: FoundPart[]) {
  const part = parts.find((found) => found.id === id)?.part;
  const path = part?.path ?? downloadedRunnerPath(id);
  return part?.isShipped ? capabilities : (capabilitiesIn(dirname(path)) ?? capabilities);
}

async function importRunnerPart({ id, part }: FoundPart): Promise<unknown> {
  const { path, digest, isShipped } = part;
  if (isShipped) return loadBundle(path);
  return callPlugin(id, 'load', () => importVersion(path, `${pathToFileURL(path).href}?${digest ?? ''}`));
}

/** Bundlers wrap a module's default export in one or more records of their own. */
function findFactory(module: unknown): RunnerPluginFactory | undefined {
  let value = module;
  while (isRecord(value) && 'default' in value) value = value.default;
  return typeof value === 'function' ? (value as RunnerPluginFactory) : undefined;
}
