/*
 * Draws the extensions panel: search, category menu, registry refresh, installing from a zip file,
 * updating all, and the list itself. The list comes from a query and the known updates from the
 * plugin store; search and category are local and just narrow what is drawn. While the panel is
 * mounted it also refreshes the registry on a timer. The slow tasks are mutations, whose pending
 * flags disable their buttons.
 */
import { useMutation } from '@tanstack/react-query';
import { FileArchive, RefreshCw, Search } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { usePluginStore } from '../../../plugins/usePluginStore';
import { Button, IconButton } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { Tip } from '../../elements/Tip';
import { Spinner } from '../badges';
import { useExtensions, useInstallExtensionFromZip } from '../useExtensions';
import { updateOf } from '../usePluginControls';
import { type CategoryId, visibleRecords } from './categories';
import { ExtensionCategoryMenu } from './ExtensionCategoryMenu';
import { ExtensionList } from './ExtensionList';
import { PluginBrowserSkeleton } from './PluginBrowserSkeleton';
import { REGISTRY_REFRESH_INTERVAL_MS, refreshRegistry, wasRegistryRefreshed } from './refreshRegistry';
import { updateAllPlugins } from './updateAllPlugins';

export default function ExtensionBrowser(): ReactNode {
  const { data: list, error } = useExtensions();
  const updateInfo = usePluginStore((store) => store.coreUpdateInfo);
  const [search, setSearch] = useState('');
  // Passed to the list together with the search as one string, such as updates:git.
  const [category, setCategory] = useState<CategoryId>('all');
  const zip = useInstallExtensionFromZip();
  const updatingAll = useMutation({ mutationFn: updateAllPlugins });
  // One mutation serves the start, the timer and the button, so the button is also disabled and
  // spinning during a refresh that nobody clicked for.
  const { mutate: refresh, isPending: isRefreshing } = useMutation({
    // The callback lets refreshRegistry switch the panel to the updates category without knowing
    // its state.
    mutationFn: (cause: Parameters<typeof refreshRegistry>[0]) =>
      refreshRegistry(cause, () => setCategory('updates')),
  });
  useEffect(() => {
    // Opening the panel again doesn't repeat the first refresh once the registry has been
    // refreshed.
    if (!wasRegistryRefreshed()) refresh('start');
    // Runs only as long as the panel is mounted; without the cleanup each reopening would add
    // another timer. React Query keeps mutate the same between renders, so the interval isn't
    // restarted by typing in the search field.
    const timer = setInterval(() => refresh('periodic'), REGISTRY_REFRESH_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [refresh]);

  // The error shows only when there is no list at all: if a later fetch fails, the list already
  // loaded stays. An empty list is still a list and leads to the message that nothing was found.
  if (!list) return error ? <p className="p-3 text-error">{error.message}</p> : <PluginBrowserSkeleton />;
  const visible = visibleRecords(list, category, search, updateInfo);
  // Taken from the whole list and not from the visible rows. With 3 updates and a search that
  // matches one of them, the button still says Update All (3) and updates all three.
  const updatable = list.filter((record) => updateOf(record, updateInfo[record.id]));
  return (
    <section aria-label="Extensions" className="flex h-full flex-col">
      <div className="flex flex-col gap-1.5 border-b border-border p-2">
        <div className="flex items-center gap-0.5">
          <label className="mr-1 flex h-7 min-w-0 flex-1 items-center gap-1.5 rounded border border-border bg-editor px-2 focus-within:border-accent">
            <Search size={14} className="shrink-0 text-text-muted" />
            <input
              value={search}
              placeholder="Search extensions..."
              spellCheck={false}
              className="min-w-0 flex-1 bg-transparent outline-none placeholder:text-text-muted"
              onChange={({ target }) => setSearch(target.value)}
            />
          </label>
          <Tip label="Refresh plugin registry" side="bottom">
            <IconButton
              label="Refresh plugin registry"
              disabled={isRefreshing}
              onClick={() => refresh('button')}
            >
              <RefreshCw size={14} className={classes(isRefreshing && 'animate-spin')} />
            </IconButton>
          </Tip>
          <Tip label="Install extension from zip file" side="bottom">
            <IconButton
              label="Install extension from zip file"
              disabled={zip.isPending}
              onClick={() => zip.mutate()}
            >
              {zip.isPending ? <Spinner /> : <FileArchive size={14} />}
            </IconButton>
          </Tip>
        </div>
        {updatable.length > 0 && (
          <Tip label="Update all plugins with a compatible update" side="bottom">
            <Button
              look="primary"
              disabled={updatingAll.isPending}
              onClick={() => updatingAll.mutate(updatable)}
            >
              {updatingAll.isPending && <Spinner />}
              {updatingAll.isPending ? 'Updating…' : `Update All (${updatable.length})`}
            </Button>
          </Tip>
        )}
        <ExtensionCategoryMenu category={category} onChange={setCategory} />
      </div>
      {visible.length === 0 && (
        <div className="px-3 py-8 text-center">
          <p>No extensions found</p>
          <p className="mt-1 text-sm text-text-muted">Try adjusting your search or category filter</p>
        </div>
      )}
      <ExtensionList records={visible} filter={`${category}:${search}`} />
    </section>
  );
}
