import type { ExtensionRecord } from '@pelmor/contract';
import { toast } from 'sonner';
import { cacheKeys } from '../core/cache/cacheKeys';
import { getQueryClient } from '../core/cache/queryClient';
import { usePluginStore } from './usePluginStore';

/** The same failure at a reload takes the place of its earlier toast. */
export function showPluginFailure(name: string, reason: string, what = 'could not be loaded'): void {
  const title = `The plugin "${name}" ${what}`;
  toast.error(title, { id: `${title}: ${reason}`, description: reason, duration: 15_000, closeButton: true });
}

/** For the `kind` of editors that a plugin's extensions were taken out of, since they failed there. */
export function reportDroppedExtensions(id: string, kind: string, reason: string): void {
  const list = getQueryClient().getQueryData<ExtensionRecord[]>(cacheKeys.extensions());
  const text = `What it adds to ${kind}s is switched off. ${reason}`;
  usePluginStore.getState().addPluginError(id, text, 'load');
  showPluginFailure(list?.find((record) => record.id === id)?.name || id, text, `failed in a ${kind}`);
}

/** The plugin whose code threw this, if any: the loader names each bundle by its plugin. */
export const findThrower = (failure: unknown): string | undefined =>
  failure instanceof Error ? /plugins\/([\w.-]+)\.js/.exec(failure.stack ?? '')?.[1] : undefined;
