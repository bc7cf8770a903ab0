import { type ExtensionManifest, type ExtensionRecord, SHIM_FILE_NAMES } from '@pelmor/contract';
import type { PluginFactory } from '@pelmor/sdk/ui';
import { extensionLogger } from '../../core/log/Logger';
import { loadModulesNamedIn, publishEditorFramework } from './moduleMap';
import { type BundleSource, readPluginFile } from './readBundles';

/** The oldest module map that a bundle of ours may have been built for. */
const REQUIRED_BUNDLE_VERSION = 2;

interface BundleExports {
  default?: unknown;
  __pelmor_bundle_version__?: number;
  __pelmor_manifest__?: ExtensionManifest;
}

export interface ImportedBundle {
  factory: PluginFactory;
  manifest?: ExtensionManifest;
}

/** Where the text is no JavaScript. `import()` keeps that to itself, but a script element tells the window. */
async function locateSyntaxError(address: string): Promise<string> {
  const script = Object.assign(document.createElement('script'), { type: 'module', src: address });
  let place = '';
  const listen = (event: ErrorEvent) => {
    if (event.filename !== address) return;
    place = `in line ${event.lineno}, column ${event.colno}`;
    event.preventDefault();
  };
  window.addEventListener('error', listen);
  await new Promise((resolve) => {
    script.onload = resolve;
    script.onerror = resolve;
    document.head.append(script);
  });
  window.removeEventListener('error', listen);
  script.remove();
  return place;
}

/** `shims` are the texts of the files that the bundle imports, by file name. Our own bundles have none. */
async function importText(id: string, bundle: string, shims?: Map<string, string>): Promise<BundleExports> {
  if (shims) await loadModulesNamedIn(bundle);
  const addresses: string[] = [];
  const addressOf = (text: string) => {
    const address = URL.createObjectURL(new Blob([text], { type: 'application/javascript' }));
    addresses.push(address);
    return address;
  };
  let linked = bundle;
  for (const [name, text] of shims ?? []) linked = linked.replaceAll(`./${name}`, addressOf(text));
  try {
    // The name shows in the stack of an error, for its reader and for `findCulpritPlugins`.
    return await import(/* @vite-ignore */ addressOf(`${linked}\n//# sourceURL=plugins/${id}.js`));
  } catch (failure) {
    const place = failure instanceof SyntaxError && (await locateSyntaxError(addressOf(bundle)));
    if (!place) throw failure;
    throw new Error(`Its page part has a syntax error ${place}: ${failure.message}.`, { cause: failure });
  } finally {
    for (const address of addresses) URL.revokeObjectURL(address);
  }
}

/** Tries the cached bundle, then the shipped one. Undefined when there is none. */
async function importCoreBundle(id: string, sources: BundleSource[]): Promise<ImportedBundle | undefined> {
  for (const [index, source] of sources.entries()) {
    try {
      const {
        default: factory,
        __pelmor_bundle_version__: version = 0,
        __pelmor_manifest__: manifest,
      }: BundleExports = await ('text' in source
        ? importText(id, source.text)
        : import(/* @vite-ignore */ source.address));
      if (version >= REQUIRED_BUNDLE_VERSION && typeof factory === 'function')
        return { factory: factory as PluginFactory, manifest };
      console.warn(
        `[Plugin Loader] Bundle rejected for ${id}: version=${version}, hasDefault=${typeof factory}`,
      );
    } catch (failure) {
      // With nothing to fall back to, the user has to hear why the plugin's blocks are gone.
      if (index === sources.length - 1) throw failure;
      console.error(`[Plugin Loader] Failed to import cached bundle for ${id}:`, failure);
    }
  }
  // Passed over in silence, it would show as enabled.
  if (sources.length > 0) throw new Error('It holds no plugin for this version of Pelmor.');
  console.warn(`[Plugin Loader] Core extension ${id} not available locally, skipping`);
  return undefined;
}

async function importCommunityBundle(
  { id, installedPath }: ExtensionRecord,
  source?: BundleSource,
): Promise<ImportedBundle> {
  if (!installedPath) throw new Error(`External extension ${id} missing installedPath`);
  if (!source || !('text' in source)) throw new Error(`External extension ${id} main.js not found or empty`);
  const { text } = source;
  await publishEditorFramework();
  const shims = new Map<string, string>();
  for (const name of Object.values(SHIM_FILE_NAMES)) {
    const shim = text.includes(name) && (await readPluginFile(`${installedPath}/${name}`));
    if (shim) shims.set(name, shim);
  }
  const { default: factory } = await importText(id, text, shims);
  if (factory === undefined) throw new Error(`External extension ${id} does not export a default function`);
  if (typeof factory !== 'function')
    throw new Error(`External extension ${id} default export is not a function (got ${typeof factory})`);
  return { factory: factory as PluginFactory };
}

export function importBundle(
  record: ExtensionRecord,
  sources: BundleSource[],
): Promise<ImportedBundle | undefined> {
  const isCore = record.type === 'core';
  extensionLogger.info(`Loading ${isCore ? 'core' : 'external'} extension: ${record.id}`);
  return isCore ? importCoreBundle(record.id, sources) : importCommunityBundle(record, sources[0]);
}
