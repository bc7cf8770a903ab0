/*
 * Shows a render error together with the plugins that may have caused it, so that the user can
 * disable or remove them and try again. Suspects found from the error are listed above its
 * message. If there are none, all enabled plugins are offered below it instead. Each row runs its
 * own changes and shows their errors, so a failed one doesn't disturb the others.
 */
import { BASE_PLUGIN_ID, type ExtensionRecord, isInstalled } from '@pelmor/contract';
import { Check, TriangleAlert } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button } from '../../core/elements/Button';
import type { CaughtError } from '../../core/elements/ErrorBoundary';
import {
  useExtensions,
  useSetExtensionEnabled,
  useUninstallExtension,
} from '../../core/extensions/useExtensions';
import { usePluginStore } from '../usePluginStore';
import { findCulpritPlugins } from './findCulpritPlugins';

const COPIED_SHOWN_MS = 2000;

/**
 * Disabling leaves the row's button in place, greyed out and reading "Disabled", for as long as
 * the list still contains the plugin.
 */
function PluginRow({ plugin: { id, name, enabled } }: { plugin: ExtensionRecord }): ReactNode {
  const disabling = useSetExtensionEnabled();
  const uninstalling = useUninstallExtension();
  // There is room for one message; a failed disabling takes precedence over a failed uninstalling.
  const failure = disabling.error ?? uninstalling.error;
  return (
    <li className="px-3 py-2">
      <div className="flex items-center gap-2">
        <span className="flex-1 truncate font-medium">{name || id}</span>
        <Button disabled={!enabled} onClick={() => disabling.mutate({ extensionId: id, enabled: false })}>
          {enabled ? 'Disable' : 'Disabled'}
        </Button>
        <Button onClick={() => uninstalling.mutate(id)}>Uninstall</Button>
      </div>
      {failure && <p className="mt-1 text-sm text-status-error">{failure.message}</p>}
    </li>
  );
}

/**
 * Scrolls within a fixed height, so a long list doesn't push the error and the buttons far down.
 */
function PluginList({ plugins }: { plugins: ExtensionRecord[] }): ReactNode {
  return (
    <ul className="max-h-60 divide-y divide-border overflow-auto rounded border border-border bg-panel">
      {plugins.map((plugin) => (
        <PluginRow key={plugin.id} plugin={plugin} />
      ))}
    </ul>
  );
}

/** Takes the place of the whole window after a render error that nothing else caught. */
export default function PluginErrorFallback({ error, errorInfo, reset }: CaughtError): ReactNode {
  // Undefined data, as before the extensions have loaded, counts as no plugins. The base plugin is
  // filtered out, so it isn't among the candidates and the list of enabled plugins can't offer to
  // remove it.
  const removable = (useExtensions().data ?? [])
    .filter(isInstalled)
    .filter(({ id }) => id !== BASE_PLUGIN_ID);
  // As they were at the failure: disabling a plugin starts a load, which clears them.
  const [pluginErrors] = useState(usePluginStore.getState().pluginErrors);
  const [isCopied, setIsCopied] = useState(false);
  // Searches disabled plugins as well, so a culprit isn't ruled out by having just been disabled
  // here. It runs on each render with the current records, but with the errors kept from the
  // failure.
  const culprits = findCulpritPlugins(error, errorInfo, removable, pluginErrors);
  // Shown only when no culprit was found. A plugin disabled from this list drops out of it once
  // the records are updated.
  const enabled = removable.filter((plugin) => plugin.enabled);

  // Prefers the stack, then the message. A thrown string has neither, so the fixed text is copied.
  // The label changes only after the clipboard has accepted the text.
  async function copy(): Promise<void> {
    await navigator.clipboard.writeText(error?.stack || error?.message || 'Unknown error');
    setIsCopied(true);
    setTimeout(() => setIsCopied(false), COPIED_SHOWN_MS);
  }

  return (
    <main className="flex h-full flex-col items-center overflow-auto bg-bg p-8" role="alert">
      <div className="my-auto flex w-full max-w-lg flex-col gap-4">
        <TriangleAlert className="text-icon-warning" size={28} />
        <div>
          <h1 className="text-xl font-semibold">Plugin Error</h1>
          <p className="mt-1 text-text-muted">A plugin caused an error</p>
        </div>
        {culprits.length > 0 && <PluginList plugins={culprits} />}
        <p className="max-h-40 overflow-auto rounded border border-border bg-panel p-3 font-mono text-sm break-words text-status-error select-text">
          {error?.message || 'Unknown plugin error'}
        </p>
        <div className="flex gap-2">
          <Button look="primary" onClick={reset}>
            Try Again
          </Button>
          <Button onClick={copy}>
            {isCopied && <Check size={14} />}
            {isCopied ? 'Copied!' : 'Copy Error'}
          </Button>
        </div>
        {culprits.length === 0 && enabled.length > 0 && (
          <>
            <p className="text-text-muted">Disable or uninstall an extension to recover:</p>
            <PluginList plugins={enabled} />
          </>
        )}
      </div>
    </main>
  );
}
