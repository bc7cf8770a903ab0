import type { MergedVersions } from '@pelmor/document';
import { mergeInWorker } from '../../drafts/mergeInWorker';

let last: { asked: string; shown: Promise<string> } | undefined;

/**
 * `shownConflicts` in a worker, since long documents take seconds to merge. A tab asks again after every change in its
 * repository, so the last answer stays.
 */
export function showConflicts(text: string, versions: MergedVersions | undefined): Promise<string> {
  if (!versions) return Promise.resolve(text);
  const asked = JSON.stringify([text, versions]);
  if (last?.asked !== asked) {
    const merged = mergeInWorker('conflicts', versions, text).catch((failure) => {
      console.error('The conflicts show as git has left them:', failure);
      last = undefined;
    });
    const shown = merged.then((found) => found ?? text);
    last = { asked, shown };
  }
  return last.shown;
}
