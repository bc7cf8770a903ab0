/*
 * Connects the pages' search and replace channels to code that is loaded on first use. A running
 * search is kept under its page and search id, so that it can be cancelled or pushed aside by a
 * new one with the same key. Its results go to the page as they are found, followed by one closing
 * message.
 */
import { searchChannels } from '@pelmor/contract';
import { registerChannels } from '../ipc/registerChannels';
import { projectOf } from '../windows/projectOf';

const load = async () => ({
  ...(await import('./searchFiles')),
  ...(await import('./searchedFiles')),
  ...(await import('./replaceInFiles')),
});

/** By page id and search id. */
const activeSearches = new Map<string, AbortController>();

export function registerSearchHandlers(): void {
  registerChannels(searchChannels, {
    'search-files:start': async (event, request) => {
      const { page } = event;
      const { searchId } = request;
      const key = `${page.id}:${searchId}`;
      const search = new AbortController();
      // A page that was loaded anew counts from the start.
      activeSearches.get(key)?.abort();
      // Set before the first await, so that a cancel during loading finds it.
      activeSearches.set(key, search);
      const { searchFiles } = await load();
      const ended = await searchFiles(projectOf(event), request, search.signal, (result) => {
        // With its page gone, a search is aborted at its next result.
        if (page.isDestroyed()) search.abort();
        else page.send('search-files:result', { searchId, result });
      });
      // A newer search has taken the key: its entry must stay, and the page must not take this end
      // for the newer one's.
      if (activeSearches.get(key) !== search) return;
      activeSearches.delete(key);
      if (!page.isDestroyed()) page.send('search-files:done', { searchId, ...ended });
    },
    'search-files:cancel': ({ page }, searchId) => activeSearches.get(`${page.id}:${searchId}`)?.abort(),
    'files:searchInFile': async (event, request) => ({
      results: await (await load()).searchInFile(projectOf(event), request),
    }),
    'files:replaceMatch': async (event, request) => (await load()).replaceMatch(event, request),
    'files:replaceInFiles': async (event, request) => (await load()).replaceInFiles(event, request),
    'files:dirList': async (event, prefix) => (await load()).listSubfolders(projectOf(event), prefix),
  });
}
