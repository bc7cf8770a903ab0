import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { messageOf } from '@pelmor/contract';
import { z } from 'zod';
import { findCoreRunner, listCoreRunners } from '../plugins/coreRunners';
import { listPluginUpdates } from '../plugins/listPluginUpdates';
import { listInstalledPlugins } from '../plugins/pluginsState';
import { fetchRegistryEntries } from '../plugins/registryEntries';
import { installedRunnerVersion, isCorePluginEnabled, isRunnerPresent } from '../plugins/runnerParts';
import type { ActivePlugins } from './ActivePlugins';
import { jsonTextResult } from './jsonTextResult';
import type { McpSession } from './McpSession';

/** It brings the HTTPS client, which most sessions never need. */
const loadInstaller = () => import('../plugins/installPlugin');

export function registerPluginTools(server: McpServer, { plugins }: McpSession): void {
  server.registerTool(
    'list_plugins',
    {
      title: 'List plugins',
      description:
        'List every core plugin, plus any community plugin already installed — enabled state, whether its runner is actually present locally, installed version, latest version in the plugin registry, and whether an update is available. Call this before install_plugin/update_plugin, and after either fails, to see current state.',
    },
    () =>
      plugins.use(async (activePlugins) => jsonTextResult({ activePlugins, plugins: await listPlugins() })),
  );

  server.registerTool(
    'install_plugin',
    {
      title: 'Install a plugin',
      description:
        'Download a core or community plugin\'s runner and enable it, then reload the active plugin set for this server — takes effect immediately, no restart needed. A no-op (besides re-enabling if it was disabled) when the plugin already has a working runner locally and no version is pinned; pass version to force re-downloading a specific one (e.g. to fix a "Block ... requires plugin X vY" mismatch).',
      inputSchema: {
        name: z.string().describe('Plugin id, e.g. "pelmor-rest-api" (from list_plugins).'),
        version: z
          .string()
          .optional()
          .describe(
            "Pin an exact version instead of the registry's latest. Also forces a fresh download even if a runner is already present.",
          ),
      },
    },
    async ({ name, version }) => {
      try {
        const { ids } = await plugins.change(async () =>
          (await loadInstaller()).installPlugin(name, version),
        );
        return jsonTextResult({ installed: true, name, active: ids.includes(name) });
      } catch (failure) {
        return jsonTextResult({ installed: false, error: messageOf(failure) });
      }
    },
  );

  server.registerTool(
    'update_plugin',
    {
      title: 'Update a plugin',
      description:
        'Download the latest registry version of one plugin, or every plugin that has an update available if name is omitted, then reload the active plugin set for this server. Only touches plugins list_plugins reports updateAvailable: true for — a no-op result for anything already current.',
      inputSchema: {
        name: z
          .string()
          .optional()
          .describe('Plugin id to update. Omit to update every plugin with an available update.'),
      },
    },
    async ({ name }) => jsonTextResult(await updatePlugins(plugins, name)),
  );
}

async function listPlugins() {
  const entries = await fetchRegistryEntries();
  const outdated = new Set((await listPluginUpdates(entries)).map(({ id }) => id));
  const core = listCoreRunners(entries).map(async ({ name: id, description, version }) => ({
    id,
    type: 'core',
    description,
    enabled: isCorePluginEnabled(id),
    runnerPresent: await isRunnerPresent(id),
    installedVersion: await installedRunnerVersion(id),
    latestVersion: version,
    updateAvailable: outdated.has(id),
  }));
  const community = listInstalledPlugins()
    .filter(({ name }) => !findCoreRunner(name, entries))
    .map(async ({ name: id, enabled, version }) => ({
      id,
      type: 'community',
      enabled,
      runnerPresent: await isRunnerPresent(id),
      installedVersion: version,
      updateAvailable: outdated.has(id),
    }));
  return Promise.all([...core, ...community]);
}

async function updatePlugins(plugins: ActivePlugins, name?: string) {
  const entries = await fetchRegistryEntries();
  const updates = (await listPluginUpdates(entries)).filter(({ id }) => !name || id === name);
  if (updates.length === 0) {
    if (!name) return { updated: [], note: 'Every installed plugin is already up to date.' };
    const isKnown = entries.some(({ id }) => id === name) && (await isRunnerPresent(name));
    const state =
      isKnown || findCoreRunner(name, entries)
        ? 'already up to date'
        : 'not installed or not in the plugin registry';
    return { updated: [], note: `"${name}" is ${state}.` };
  }
  const { result, ids } = await plugins.change(async () => {
    const { updatePlugin } = await loadInstaller();
    const updated: { id: string; from: string; to: string }[] = [];
    const failed: { id: string; error: string }[] = [];
    for (const update of updates) {
      await updatePlugin(update).then(
        () => updated.push({ id: update.id, from: update.installedVersion, to: update.latestVersion }),
        (failure) => failed.push({ id: update.id, error: messageOf(failure) }),
      );
    }
    return { updated, failed };
  });
  return { ...result, activePlugins: ids };
}
