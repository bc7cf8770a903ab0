import { pathToFileURL } from 'node:url';
import { messageOf } from '@pelmor/contract';
import { HookRegistry, isRecord, RequestOrchestrator } from '@pelmor/engine';
import type { RunnerPlugin, RunnerPluginFactory } from '@pelmor/sdk';
import { importVersion, loadBundle } from '../bundleLoader';
import { clearBlockRegistrations, registerBlockOwners } from './blockSchemas';
import { listCommunityPlugins, listCoreRunners } from './coreRunners';
import { createPluginContext, type RunnerPrimitives } from './createPluginContext';
import { listInstalledPlugins } from './pluginsState';
import { knownRegistryEntries } from './registryEntries';
import {
  baseRunnerId,
  findRunnerPart,
  forgetRunnerParts,
  isCorePluginEnabled,
  type RunnerPart,
} from './runnerParts';

/** Replaces all that plugins have registered in this process, so no request may be running. */
export async function loadActivePlugins(
  primitives: RunnerPrimitives,
  verbose = false,
  skip: ReadonlySet<string> = new Set(),
): Promise<string[]> {
  RequestOrchestrator.getInstance().clear();
  HookRegistry.getInstance().clearAll();
  clearBlockRegistrations();
  forgetRunnerParts();

  const entries = knownRegistryEntries();
  const notice = (text: string) => verbose && console.log(`  [plugins] ${text}`);
  const warning = (text: string) => verbose && console.warn(`  [plugins] ${text}`);
  const toLoad: { id: string; part: RunnerPart }[] = [];

  const coreRunners = listCoreRunners(entries);
  for (const { name: id } of coreRunners) {
    if (skip.has(id) && id !== baseRunnerId) {
      notice(`Skipping plugin (--no-scripts): ${id}`);
    } else if (!isCorePluginEnabled(id)) {
      notice(`Skipping disabled core plugin: ${id}`);
    } else {
      const part = await findRunnerPart(id);
      if (part) toLoad.push({ id, part });
      else console.log(`  [plugins] "${id}" not installed — run: pelmor plugin install ${id}`);
    }
  }

  const coreIds = new Set(coreRunners.map((runner) => runner.name));
  const communityIds = new Set(listCommunityPlugins(entries).map((plugin) => plugin.id));
  for (const { name: id, enabled } of listInstalledPlugins()) {
    if (coreIds.has(id) || !enabled || skip.has(id)) continue;
    const part = await findRunnerPart(id);
    if (!communityIds.has(id)) {
      warning(`Unknown plugin "${id}" — not in community catalogue, skipping`);
    } else if (!part) {
      warning(`Community plugin "${id}" has no runner.js — run: pelmor plugin install ${id}`);
    } else toLoad.push({ id, part });
  }

  const modules = await Promise.allSettled(toLoad.map(({ part }) => importRunnerPart(part)));
  const loaded: string[] = [];
  for (const [index, { id }] of toLoad.entries()) {
    if (await loadRunnerPlugin(id, modules[index], primitives, verbose)) loaded.push(id);
  }
  registerBlockOwners(
    entries,
    loaded.every((id) => coreIds.has(id)),
  );
  return loaded;
}

async function importRunnerPart({ path, digest, isShipped }: RunnerPart): Promise<unknown> {
  return isShipped ? loadBundle(path) : importVersion(path, `${pathToFileURL(path).href}?${digest ?? ''}`);
}

async function loadRunnerPlugin(
  id: string,
  module: PromiseSettledResult<unknown> | undefined,
  primitives: RunnerPrimitives,
  verbose: boolean,
): Promise<boolean> {
  try {
    if (module?.status !== 'fulfilled') throw module?.reason;
    const factory = findFactory(module.value);
    if (!factory) {
      if (verbose) console.warn(`  [plugins] "${id}" export is not a factory function — skipping`);
      return false;
    }
    const plugin: RunnerPlugin | undefined = await factory(createPluginContext(id, verbose, primitives));
    await plugin?.onload?.();
    if (verbose) console.log(`  [plugins] Loaded plugin: ${id}`);
    return true;
  } catch (error) {
    console.warn(`  [plugins] Failed to load "${id}": ${messageOf(error)}`);
    return false;
  }
}

/** Bundlers wrap a module's default export in one or more records of their own. */
function findFactory(module: unknown): RunnerPluginFactory | undefined {
  let value = module;
  while (isRecord(value) && 'default' in value) value = value.default;
  return typeof value === 'function' ? (value as RunnerPluginFactory) : undefined;
}
