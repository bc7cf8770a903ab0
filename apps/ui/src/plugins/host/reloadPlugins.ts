import { type ExtensionRecord, isInstalled } from '@pelmor/contract';
import { QueryObserver } from '@tanstack/react-query';
import { bridge } from '../../core/bridge';
import { cachedPanelTabs } from '../../core/cache/cachedTabs';
import { cacheKeys } from '../../core/cache/cacheKeys';
import { getQueryClient } from '../../core/cache/queryClient';
import { refresh } from '../../core/cache/refresh';
import { cachedExtensions, extensionsQuery } from '../../core/extensions/useExtensions';
import { focusTabContent } from '../../core/focus/useTabFocusStore';
import { extensionLogger } from '../../core/log/Logger';
import { showPluginFailure } from '../showPluginFailure';
import { PLUGIN_SYSTEM, usePluginStore } from '../usePluginStore';
import { checkCoreUpdates, followCoreParts } from './followCore';
import { getPlugins } from './getPlugins';
import { readBundles } from './readBundles';

const LIST_DEBOUNCE_MS = 100;
const TYPING_PAUSE_MS = 2000;
const TEXTS_IN_PANELS = '[data-panel] :is(input, textarea, [contenteditable="true"])';
/** The editors go in this time, and hand over their drafts while their block types still exist. */
const UNMOUNT_MS = 10;

/** What the registry offers changes nothing that runs. */
const signatureOf = (list: ExtensionRecord[]) =>
  list
    .filter(isInstalled)
    .map(({ id, enabled, revision }) => `${id}:${enabled}:${revision}`)
    .sort()
    .join('|');

let loadedSignature: string | undefined;
let isRunning = false;
let isRequested = false;

async function loadOnce(): Promise<void> {
  const list = cachedExtensions();
  loadedSignature = signatureOf(list);
  try {
    const bundles = readBundles(list);
    await getPlugins(list, bundles);
  } catch (failure) {
    extensionLogger.error('Error reloading extensions:', failure);
    usePluginStore.getState().addPluginError(PLUGIN_SYSTEM, String(failure));
    showPluginFailure({ id: PLUGIN_SYSTEM, name: 'Plugin Loader' }, String(failure));
  }
}

/** Never two loads at once; a request that comes during one is served by one more. */
export async function reloadPlugins(): Promise<void> {
  isRequested = true;
  if (isRunning) return;
  isRunning = true;
  if (usePluginStore.getState().isInitialized) {
    // The terminal, which comes back with the panels, takes the keyboard only if it had it.
    const isInTerminal = document.activeElement?.closest('[data-panel="bottom"]');
    if (isInTerminal) focusTabContent(cachedPanelTabs('bottom').activeTabId);
    usePluginStore.setState({ isInitialized: false });
    await new Promise((done) => setTimeout(done, UNMOUNT_MS));
  }
  while (isRequested) {
    isRequested = false;
    await loadOnce();
  }
  isRunning = false;
  usePluginStore.getState().initialize();
  // The bundles have brought their manifests.
  void refresh(cacheKeys.extensions());
}

/** Loads the plugins, and again whenever one is switched on or off, added, updated or removed. */
export async function startPlugins(): Promise<void> {
  await getQueryClient().prefetchQuery(extensionsQuery);
  const firstLoad = reloadPlugins();

  let typedAt = Number.NEGATIVE_INFINITY;
  window.addEventListener('keydown', ({ timeStamp }) => (typedAt = timeStamp), { capture: true });
  let timer: ReturnType<typeof setTimeout> | undefined;
  function reloadIfChanged(): void {
    if (signatureOf(cachedExtensions()) === loadedSignature) return;
    // An install may end minutes after it was asked for, and what is typed while the editors are away is lost.
    const pause = typedAt + TYPING_PAUSE_MS - performance.now();
    if (pause > 0 && document.activeElement?.matches(TEXTS_IN_PANELS))
      timer = setTimeout(reloadIfChanged, pause);
    else void reloadPlugins();
  }
  new QueryObserver(getQueryClient(), extensionsQuery).subscribe(() => {
    clearTimeout(timer);
    timer = setTimeout(reloadIfChanged, LIST_DEBOUNCE_MS);
  });
  bridge.ipc.on('coreExtensions:bundledPluginsChanged', reloadPlugins);
  window.addEventListener('pelmor:reloadPlugins', reloadPlugins);

  await firstLoad;
  await Promise.all([followCoreParts(), checkCoreUpdates()]);
}
