import { type ExtensionRecord, isSeededCopy } from '@pelmor/contract';
import { SHIPPED_PLUGINS_PATH } from '@pelmor/contract/buildSettings';
import { bridge } from '../../core/bridge';
import { extensionLogger } from '../../core/log/Logger';

/** A bundle's text, or the address of a shipped one: the browser keeps the compiled code of what has an address. */
export type BundleSource = { text: string } | { address: string };

/** What a plugin may be loaded from, the preferred source first. */
export type BundleSources = Promise<BundleSource[]>;

const pathsOr = (asked: Promise<Record<string, string>>, warning: string) =>
  asked.catch((failure): Record<string, string> => {
    extensionLogger.warn(warning, failure);
    return {};
  });

export const readPluginFile = (path: string) => bridge.coreExtensions.readPluginFile(path).catch(() => null);

async function readSource(path: string | undefined): BundleSources {
  const text = path && (await readPluginFile(path));
  return text ? [{ text }] : [];
}

let loads = 0;

/** Starts to read the bundles of all enabled plugins, side by side. */
export function readBundles(list: ExtensionRecord[]): Map<string, BundleSources> {
  // A module is evaluated once for each address, and a reloaded plugin must begin anew.
  const fragment = `#${++loads}`;
  const coreFiles = Promise.all([
    pathsOr(bridge.coreExtensions.getCachedPlugins(), 'Failed to fetch cached core extension paths:'),
    pathsOr(bridge.coreExtensions.getBundledPlugins(), 'Failed to fetch bundled plugin paths:'),
    bridge.coreExtensions.getLocalManifest().catch(() => null),
  ]);
  async function read({ id, type, installedPath }: ExtensionRecord): BundleSources {
    if (type !== 'core') return readSource(installedPath && `${installedPath}/main.js`);
    const [cached, shipped, cache] = await coreFiles;
    if (!shipped[id]) return readSource(cached[id]);
    const entry = cache?.plugins[id];
    const downloaded = entry && isSeededCopy(entry) ? [] : await readSource(cached[id]);
    return [...downloaded, { address: `${SHIPPED_PLUGINS_PATH}${id}.js${fragment}` }];
  }
  return new Map(list.filter(({ enabled }) => enabled).map((record) => [record.id, read(record)]));
}
