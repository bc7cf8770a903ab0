import type { ExtensionRecord } from '@pelmor/contract';
import { bridge } from '../../core/bridge';
import { extensionLogger } from '../../core/log/Logger';

/** The texts that a plugin may be loaded from, the preferred one first. */
export type BundleTexts = Promise<string[]>;

const pathsOr = (asked: Promise<Record<string, string>>, warning: string) =>
  asked.catch((failure): Record<string, string> => {
    extensionLogger.warn(warning, failure);
    return {};
  });

export const readPluginFile = (path: string) => bridge.coreExtensions.readPluginFile(path).catch(() => null);

/** Starts to read the bundles of all enabled plugins, side by side. It needs nothing of the loader, which is large. */
export function readBundles(list: ExtensionRecord[]): Map<string, BundleTexts> {
  const corePaths = Promise.all([
    pathsOr(bridge.coreExtensions.getCachedPlugins(), 'Failed to fetch cached core extension paths:'),
    pathsOr(bridge.coreExtensions.getBundledPlugins(), 'Failed to fetch bundled plugin paths:'),
  ]);
  async function read({ id, type, installedPath }: ExtensionRecord): BundleTexts {
    const paths =
      type === 'core'
        ? (await corePaths).map((byId) => byId[id])
        : [installedPath && `${installedPath}/main.js`];
    const texts = await Promise.all(paths.map((path) => (path ? readPluginFile(path) : null)));
    return texts.flatMap((text) => text || []);
  }
  return new Map(list.filter(({ enabled }) => enabled).map((record) => [record.id, read(record)]));
}
