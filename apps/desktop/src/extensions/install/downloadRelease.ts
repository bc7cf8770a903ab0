import type { ExtensionManifest } from '@pelmor/contract';
import { isRecord } from '@pelmor/engine';
import { listReleaseAssets } from '@pelmor/engine/node/download';
import { userAgent } from '../../activity/userAgent';

/** A plugin as it was published, in a release or a zip file. */
export interface PluginPackage {
  manifest: ExtensionManifest;
  manifestFile: Buffer;
  main: Buffer;
  mainProcess?: { name: string; content: Buffer };
  /** For `pelmor run`. */
  runner?: Buffer;
  skill?: Buffer;
  changelog?: Buffer;
}

export const isCorePartName = (name: string): boolean => /-main\.c?js$/.test(name);

/** Undefined unless it is a JSON object. */
export function parseManifest(file: Buffer): ExtensionManifest | undefined {
  try {
    // The decoder drops the byte-order mark that some editors write.
    return [JSON.parse(new TextDecoder().decode(file))].find(isRecord);
  } catch {
    return undefined;
  }
}

/** Every file of one release, checked against its digest. A listed file that fails fails them all. */
export async function downloadRelease(plugin: {
  id: string;
  repo?: string;
  version: string;
}): Promise<PluginPackage> {
  const { id } = plugin;
  const assets = await listReleaseAssets(plugin, userAgent(';'));
  const named = (name: string) => assets.find((asset) => asset.name === name);
  const manifestFile = await named('manifest.json')?.download();
  if (!manifestFile) throw new Error('manifest.json not found in release assets');
  const manifest = parseManifest(manifestFile) ?? {};
  if (manifest.id !== undefined && manifest.id !== id)
    throw new Error(`The release is of the plugin "${manifest.id}", not of "${id}", so it wasn't installed`);
  const bundle = named(`${id}.js`) ?? named('main.js');
  if (!bundle) throw new Error(`${id}.js (or main.js) not found in release assets`);
  const corePart =
    named(`${id}-main.cjs`) ?? assets.find((asset) => asset !== bundle && isCorePartName(asset.name));
  const [main, mainProcess, runner, skill, changelog] = await Promise.all([
    bundle.download(),
    corePart?.download().then((content) => ({ name: corePart.name, content })),
    (named(`${id}-runner.js`) ?? named('runner.js'))?.download(),
    named('skill.md')?.download(),
    named('changelog.json')?.download(),
  ]);
  return { manifest, manifestFile, main, mainProcess, runner, skill, changelog };
}
