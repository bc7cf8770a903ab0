import type { ExtensionRecord } from '@pelmor/contract';
import type { ErrorInfo } from 'react';
import type { PluginError } from '../usePluginStore';

/** The plugins that probably broke the window: those with recorded errors, else the ones that the error names. */
export function findCulpritPlugins(
  error: Error | null,
  errorInfo: ErrorInfo | null,
  extensions: ExtensionRecord[],
  pluginErrors: PluginError[],
): ExtensionRecord[] {
  const drawnBy = /PelmorPlugin_([^\s)]+)/.exec(errorInfo?.componentStack ?? '')?.[1];
  const text = `${error?.stack ?? ''}${error?.message ?? ''}`;
  const suspicions = [
    (id: string) => pluginErrors.some(({ extensionId }) => extensionId === id),
    (id: string) => id === drawnBy,
    (id: string) => text.includes(id),
  ];
  const found = suspicions.map((isSuspect) => extensions.filter(({ id }) => id && isSuspect(id)));
  return found.find((culprits) => culprits.length > 0) ?? [];
}
