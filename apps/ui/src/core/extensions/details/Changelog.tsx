/*
 * Shows a plugin's release notes as a list of entries that fold open. `Changelog` fetches the
 * releases through a cached query and shows a notice while they load or when there are none.
 * Otherwise it hands each release to a `PluginChangelogEntry`, which keeps its own open state, so
 * several can be open at once.
 */
import type { ExtensionRecord, ExtensionRelease } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import { ChevronDown, ChevronRight } from 'lucide-react';
import { Fragment, type ReactNode, useState } from 'react';
import { bridge } from '../../bridge';
import { cacheKeys } from '../../cache/cacheKeys';
import { Bullets, headingClasses, listOf } from './Bullets';
import { Nothing } from './Nothing';

function PluginChangelogEntry({ entry }: { entry: ExtensionRelease }): ReactNode {
  const { version, title, date, description, changes } = entry;
  const [isOpen, setIsOpen] = useState(false);
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  // Kinds without a usable text are dropped, or they would show a bare heading: `{ Added:
  // ['Search'], Fixed: [] }` keeps only "Added". `changes` itself may be missing.
  const kinds = Object.entries(changes ?? {}).filter(([, texts]) => listOf(texts).length > 0);
  return (
    <section className="border-b border-border-subtle">
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex h-8 w-full items-center gap-2 px-1 hover:bg-hover"
        onClick={() => setIsOpen(!isOpen)}
      >
        <Chevron size={14} className="shrink-0 text-text-muted" />
        <span className="font-mono text-accent">{version}</span>
        {title && <span className="truncate">— {title}</span>}
        {date && <span className="ml-auto shrink-0 text-sm text-text-muted">{date}</span>}
      </button>
      {isOpen && (
        <div className="flex flex-col gap-2 px-7 pt-1 pb-3">
          {description && <p>{description}</p>}
          {kinds.map(([kind, texts]) => (
            <Fragment key={kind}>
              <h3 className={`${headingClasses} normal-case!`}>{kind}</h3>
              <Bullets texts={texts} />
            </Fragment>
          ))}
        </div>
      )}
    </section>
  );
}

export function Changelog({
  extension: { id, repo = '', version },
}: {
  extension: ExtensionRecord;
}): ReactNode {
  // The version is passed to the cache key although the request doesn't use it, so that an updated
  // plugin needn't be shown the notes cached for its older version.
  const { data, isLoading } = useQuery({
    queryKey: cacheKeys.extensionFile('changelog', repo, id, version),
    queryFn: () => bridge.extensions.fetchChangelog(id, repo),
    refetchInterval: false,
  });
  if (isLoading) return <Nothing title="Loading changelog..." />;
  // A failed fetch leaves `data` undefined and so ends in the same notice as an empty changelog.
  // `?? undefined` turns a null answer into something that `listOf` accepts by type.
  const releases = listOf(data ?? undefined);
  if (releases.length === 0)
    return <Nothing title="No changelog">No changelog available for this plugin.</Nothing>;
  // The version is the key, so it has to be unique within the list. It also ties the open state to
  // the release rather than to its position.
  return releases.map((entry) => <PluginChangelogEntry key={entry.version} entry={entry} />);
}
