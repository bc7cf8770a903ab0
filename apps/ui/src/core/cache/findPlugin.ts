import type { ExtensionRecord } from '@pelmor/contract';
import { cacheKeys } from './cacheKeys';
import { getQueryClient } from './queryClient';

/** For code that knows no more of a plugin than its id. */
export const findPluginRecord = (id: string): ExtensionRecord | undefined =>
  getQueryClient()
    .getQueryData<ExtensionRecord[]>(cacheKeys.extensions())
    ?.find((record) => record.id === id);

/** The first plugin that a stack names: the loader names each bundle by its plugin. */
export const findPluginIn = (stack: string | null | undefined): string | undefined =>
  /plugins\/([\w.-]+)\.js/.exec(stack ?? '')?.[1];

/** The plugin whose code threw this, if any. */
export const findThrower = (failure: unknown): string | undefined =>
  failure instanceof Error ? findPluginIn(failure.stack) : undefined;
