import type { PelmBlock } from '@pelmor/sdk';
import { blockOwner, isUnknownType } from '../plugins/blockSchemas';
import { howToInstall } from '../plugins/howToInstall';
import { loadFailures } from '../plugins/loadFailures';
import { pluginVersionInfo } from '../plugins/runnerParts';

type VersionMismatch = 'different' | 'too-old' | 'incompatible-newer';

/**
 * Throws when a block was saved with a plugin that isn't there, is switched off, couldn't be loaded or reads blocks
 * differently. A block that was written by hand names no plugin, but without its reader its check would be left out too.
 */
export async function checkBlockPlugins(blocks: PelmBlock[]): Promise<void> {
  for (const { type, attrs } of blocks) {
    const isStamped = attrs?.pluginId && attrs.pluginVersion;
    const plugin = isStamped ? String(attrs.pluginId) : blockOwner(type);
    const version = isStamped ? String(attrs.pluginVersion) : undefined;
    const problem = plugin && (await findProblem(type, plugin, version));
    if (problem) throw new Error(problem);
    if (!isUnknownType(type, plugin)) continue;
    const place = attrs?.importedFrom ? `${attrs.importedFrom}: ` : '';
    throw new Error(`${place}No plugin reads blocks of the type "${type}". Is it mistyped?`);
  }
}

async function findProblem(type: string, plugin: string, version?: string): Promise<string | undefined> {
  const installed = await pluginVersionInfo(plugin);
  const failure = loadFailures.get(plugin);
  if (installed?.enabled && failure)
    return `Block "${type}" requires plugin "${plugin}", which could not be loaded: ${failure}`;
  if (installed?.enabled && (!version || installed.version === version)) return undefined;
  return describeProblem(type, plugin, version, installed);
}

async function describeProblem(
  type: string,
  plugin: string,
  version: string | undefined,
  installed: { version: string; enabled: boolean } | undefined,
): Promise<string | undefined> {
  const install = howToInstall(plugin, version);
  if (!installed) {
    return `Block "${type}" requires plugin "${plugin}"${version ? ` v${version}` : ''}, which is not installed.\n  ${install}`;
  }
  if (!installed.enabled) {
    return `Plugin "${plugin}" is installed but disabled.\n  Run: pelmor plugin enable ${plugin}`;
  }
  const mismatch = version && (await classifyVersionMismatch(installed.version, version));
  if (mismatch === 'incompatible-newer') {
    return `Block "${type}" was saved with ${plugin} v${version}; the installed v${installed.version} is a newer, incompatible version.\n  Re-save the file in the Pelmor app with v${installed.version}, or go back to the earlier version.\n  ${install}`;
  }
  if (mismatch) {
    return `Block "${type}" requires ${plugin} v${version} or newer, but v${installed.version} is installed.\n  ${install}`;
  }
  return undefined;
}

export async function classifyVersionMismatch(
  installed: string,
  required: string,
): Promise<VersionMismatch | undefined> {
  if (installed === required) return undefined;
  const { lt, parse, satisfies } = await import('semver');
  const [present, wanted] = [parse(installed), parse(required)];
  if (!present || !wanted) return 'different';
  if (lt(present, wanted)) return 'too-old';
  const compatible = satisfies(present, `^${wanted.version}`, { includePrerelease: true });
  return compatible ? undefined : 'incompatible-newer';
}
