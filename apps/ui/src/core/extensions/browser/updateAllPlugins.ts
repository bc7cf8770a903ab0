/*
 * Updates the given plugins in one run and sums up the outcome in a toast. Core plugins go first,
 * in a single shared call, and community plugins follow one at a time. A community plugin that
 * fails is noted and doesn't stop the others, whereas a core call that rejects ends the run before
 * the community plugins are tried.
 */
import { type ExtensionRecord, messageOf } from '@pelmor/contract';
import { toast } from 'sonner';
import { bridge } from '../../bridge';
import { showFailure } from '../../elements/showFailure';
import { recordUpdateResult } from '../pluginActions';
import { updateExtension, whileInstalling } from '../useExtensions';

/** Gives a reason for each one that failed. */
async function updateCommunityPlugins(records: ExtensionRecord[]): Promise<string[]> {
  const failures: string[] = [];
  // The `catch` turns a rejection into a noted reason, so the loop goes on to the next plugin.
  for (const { id, name } of records)
    await updateExtension(id).catch((failure) => failures.push(`${name}: ${messageOf(failure)}`));
  return failures;
}

export async function updateAllPlugins(updatable: ExtensionRecord[]): Promise<void> {
  const coreIds = updatable.filter(({ type }) => type === 'core').map(({ id }) => id);
  const community = updatable.filter(({ type }) => type === 'community');
  try {
    const core =
      coreIds.length > 0
        ? await whileInstalling(coreIds, () => bridge.coreExtensions.checkAndUpdate())
        : undefined;
    if (core) recordUpdateResult(coreIds, core);
    const failures = await updateCommunityPlugins(community);
    if (core?.error) toast.error(`Core plugin update failed: ${core.error}`);

    // With 2 core plugins updated and 1 failure among 3 community plugins, this gives 2 + 3 - 1 =
    // 4, and the toast reads "4 updated, 1 failed."
    const updated = (core?.updated.length ?? 0) + community.length - failures.length;
    // The keys are the words of the toast. Counts that are 0 or undefined are left out below.
    const counts = { updated, 'need a newer Pelmor': core?.incompatible.length, failed: failures.length };
    const parts = Object.entries(counts).flatMap(([what, count]) => (count ? `${count} ${what}` : []));
    if (parts.length > 0) {
      // One success is enough for the success look. Without any, failures make it an error, and
      // what remains is plugins that need a newer application, a warning.
      const tell = updated > 0 ? toast.success : failures.length > 0 ? toast.error : toast.warning;
      tell(`${parts.join(', ')}.`, { description: failures.join('; ') });
    } else if (!core?.error) toast.success('All plugins are already up to date.');
  } catch (failure) {
    showFailure('Update all failed unexpectedly.')(failure);
  }
}
