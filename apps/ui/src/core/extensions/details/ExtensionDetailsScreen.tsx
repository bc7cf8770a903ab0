/*
 * Shows one plugin in a tab: the header, a row of inner tabs and the chosen body. The screen looks
 * the plugin up in the extension list, so a change to the list shows here, and uses the record
 * stored in the tab until the list is there. `ExtensionDetailsView` adds what `useDeclarations`
 * finds in the record or the manifest and leaves out inner tabs without content.
 */
import type { ExtensionRecord } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useEffect, useState } from 'react';
import { bridge } from '../../bridge';
import { cacheKeys } from '../../cache/cacheKeys';
import { classes } from '../../elements/classes';
import { ErrorBoundary } from '../../elements/ErrorBoundary';
import { moveFocusInTabList } from '../../elements/moveFocusInTabList';
import { markGettingStartedStep } from '../../getting-started/useGettingStartedStore';
import type { TabScreenProps } from '../../tabs/tabTypes';
import { useExtensions } from '../useExtensions';
import { Bullets, listOf } from './Bullets';
import { Changelog } from './Changelog';
import { capabilitySections } from './capabilitySections';
import { DetailsHeader } from './DetailsHeader';
import { Documentation } from './Documentation';
import { Nothing } from './Nothing';

/** The registry's entries say little; the repository's manifest has the rest. */
function useDeclarations({ id, type, repo = '', capabilities, features }: ExtensionRecord) {
  // The manifest is fetched only if the record has neither capabilities nor features; either one
  // is enough to skip the request.
  const { data: manifest } = useQuery({
    queryKey: cacheKeys.extensionFile('manifest', repo, id),
    queryFn: () => bridge.extensions.fetchManifest(id, repo),
    enabled: type === 'community' && repo !== '' && !capabilities && !features?.length,
    refetchInterval: false,
  });
  // What the record declares wins over the manifest. Until a manifest arrives both results can be
  // empty, so their tabs may appear a moment after the page.
  return {
    sections: capabilitySections(capabilities ?? manifest?.capabilities),
    features: listOf(features ?? manifest?.features),
  };
}

function ExtensionDetailsView({ extension }: { extension: ExtensionRecord }): ReactNode {
  const { sections, features } = useDeclarations(extension);
  // Runs once per mount, and the key set by the screen makes that once for each plugin shown.
  useEffect(() => markGettingStartedStep('plugins'), []);
  // A falsy body hides its tab, and the order of the keys is the order of the tabs. Documentation
  // and Changelog are elements in any case, so their tabs are always there. Creating an element
  // doesn't mount it: the changelog is fetched only once its tab is opened.
  const bodies = {
    Documentation: <Documentation repo={extension.repo} content={extension.readme ?? ''} />,
    Capabilities: sections.length > 0 && sections,
    Features: features.length > 0 && <Bullets texts={features} />,
    Changelog: <Changelog extension={extension} />,
  };
  type Tab = keyof typeof bodies;
  const [chosen, setChosen] = useState<Tab>('Documentation');
  const tabs = (Object.keys(bodies) as Tab[]).filter((tab) => bodies[tab]);
  // The chosen tab can vanish when the record changes, for example Features after an update that
  // lists none.
  const selected = tabs.includes(chosen) ? chosen : 'Documentation';
  // Only the selected tab can be reached with the Tab key; `moveFocusInTabList` handles keys
  // within the row. The error boundary's key gives each body a fresh boundary, so an error in one
  // doesn't stay on screen after a switch to another.
  return (
    <div className="h-full overflow-y-auto bg-editor">
      <div className="mx-auto flex max-w-4xl flex-col gap-5 p-6">
        <DetailsHeader extension={extension} />
        <div
          role="tablist"
          aria-label="About the plugin"
          className="flex flex-wrap gap-x-4 border-b border-border"
          onKeyDown={moveFocusInTabList}
        >
          {tabs.map((tab) => (
            <button
              key={tab}
              type="button"
              role="tab"
              aria-selected={tab === selected}
              tabIndex={tab === selected ? 0 : -1}
              className={classes(
                '-mb-px h-8 border-b-2',
                tab === selected ? 'border-accent' : 'border-transparent text-text-muted hover:text-text',
              )}
              onClick={() => setChosen(tab)}
            >
              {tab}
            </button>
          ))}
        </div>
        <section aria-label={selected} className="select-text">
          <ErrorBoundary key={selected}>{bodies[selected]}</ErrorBoundary>
        </section>
      </div>
    </div>
  );
}

export default function ExtensionDetailsScreen({ content }: TabScreenProps): ReactNode {
  const { data: list } = useExtensions();
  // Has to stay below the hook, since React needs the same hooks to run on each render.
  if (content.type !== 'extensionDetails') return null;
  const { extensionData } = content;
  // A list that has loaded is the authority: a plugin missing from it counts as uninstalled, and
  // the stored record is no longer used.
  const extension = list ? list.find(({ id }) => id === extensionData.id) : extensionData;
  if (!extension) return <Nothing title={`${extensionData.name} was uninstalled.`} />;
  // The key resets the chosen inner tab when the same screen is given another plugin.
  return <ExtensionDetailsView key={extension.id} extension={extension} />;
}
