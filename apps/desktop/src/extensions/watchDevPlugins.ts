import { existsSync, watch } from 'node:fs';
import { appLogger } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { shell } from '../shell';
import { shippedBundlesDir } from './pluginFolders';

const DEBOUNCE_MS = 400;

/** Under `npm run dev`, which builds a page part anew when it changes, and restarts the core for any other part. */
export function watchDevPlugins(): void {
  if (shell.app.isPackaged || !process.env.PELMOR_PAGE_SERVER || !existsSync(shippedBundlesDir())) return;
  let timer: NodeJS.Timeout | undefined;
  watch(shippedBundlesDir(), { persistent: false }, (_event, name) => {
    if (!name?.endsWith('.js')) return;
    clearTimeout(timer);
    timer = setTimeout(() => {
      appLogger.info('plugin', `[CoreExtensions] Renderer plugin changed (${name}) — signaling hot-reload`);
      windowEventBroadcaster.emitEvent('coreExtensions:bundledPluginsChanged');
    }, DEBOUNCE_MS);
  });
}
