import type { ExtensionRecord } from '@pelmor/contract';
import { shorten } from '@pelmor/engine';
import { toast } from 'sonner';

const shown = new Set<string>();

/** Each failure once: every reload meets those of all plugins that didn't change since. */
export function showPluginFailure(
  { id, name, revision = 0 }: Pick<ExtensionRecord, 'id' | 'name' | 'revision'>,
  reason: string,
  what = 'could not be loaded',
  // A bundle has another address at each load.
  sameAs = reason.replace(/blob:\S+/g, ''),
): void {
  const failure = `${id} ${revision} ${what} ${sameAs}`;
  if (shown.has(failure)) return;
  shown.add(failure);
  toast.error(`The plugin "${name || id}" ${what}`, {
    // An install changes a plugin more than once, and each time it may fail the same way.
    id: `${id} ${what} ${sameAs}`,
    description: shorten(reason),
    duration: 15_000,
    closeButton: true,
  });
}
