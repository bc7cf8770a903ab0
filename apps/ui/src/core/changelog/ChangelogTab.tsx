/*
 * Draws the changelog tab from `changelogEntries`: a card for each release, in it the groups of
 * changes, and in these the single items. The texts are plain strings until `Item` has
 * `linkifyChangelogText` cut them into runs and links. Nothing here fetches or keeps state, so
 * what shows depends on the entries alone.
 */
import { ScrollText } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from '../elements/classes';
import { externalLinkHandler } from '../elements/externalLinkHandler';
import { type ChangeGroup, type ChangelogEntry, changelogEntries } from './changelogEntries';
import { changelogIconTable } from './changelogIconTable';
import { formatChangelogDate, linkifyChangelogText } from './changelogText';

/**
 * The order here is the order within a card, whatever order an entry lists its groups in. A group
 * that is missing or empty gets no heading.
 */
const GROUPS: [group: ChangeGroup, colour: string][] = [
  ['Added', 'text-success'],
  ['Improved', 'text-info'],
  ['Changed', 'text-warning'],
  ['Fixed', 'text-error'],
  ['Notes', 'text-syntax-keyword'],
];

function Item({ item }: { item: string }): ReactNode {
  return (
    <li className="flex gap-2">
      <span aria-hidden className="text-text-muted">
        –
      </span>
      <span>
        {linkifyChangelogText(item).map(({ text, address }) =>
          address ? (
            <a
              key={text + address}
              href={address}
              onClick={externalLinkHandler(address)}
              className="text-accent hover:underline"
            >
              {text}
            </a>
          ) : (
            text
          ),
        )}
      </span>
    </li>
  );
}

/**
 * An icon name that `changelogIconTable` doesn't have leaves the card without an icon instead of
 * failing.
 */
function Release({ entry }: { entry: ChangelogEntry }): ReactNode {
  const { version, date, description, icon, iconColor, bgColor, changes } = entry;
  const Icon = changelogIconTable[icon];
  return (
    <article
      className={classes(
        'flex flex-col gap-4 rounded-md border border-border-subtle p-5 transition-transform hover:-translate-y-px',
        bgColor,
      )}
    >
      <div className="flex items-center gap-3">
        {Icon && <Icon size={22} className={iconColor} />}
        <div>
          <h2 className="text-lg font-semibold">{version}</h2>
          <p className="text-sm text-text-muted">{formatChangelogDate(date)}</p>
        </div>
      </div>
      {description && <p>{description}</p>}
      {GROUPS.filter(([group]) => changes[group]?.length).map(([group, colour]) => (
        <div key={group}>
          <h3 className={classes('mb-1.5 font-semibold', colour)}>
            <span aria-hidden>●</span> {group}
          </h3>
          <ul className="flex flex-col gap-1">
            {changes[group]?.map((item) => (
              <Item key={item} item={item} />
            ))}
          </ul>
        </div>
      ))}
    </article>
  );
}

export function ChangelogTab(): ReactNode {
  return (
    <div className="h-full overflow-y-auto bg-editor select-text">
      <div className="mx-auto flex max-w-2xl flex-col gap-4 px-6 pt-10 pb-16">
        <header className="mb-2 text-center">
          <h1 className="flex items-center justify-center gap-2 text-xl font-semibold">
            <ScrollText size={20} className="text-accent" /> Changelog
          </h1>
          <p className="mt-1 text-text-muted">
            Track the latest updates and improvements to{' '}
            <strong className="font-semibold text-text">Pelmor</strong>
          </p>
        </header>
        {changelogEntries.map((entry) => (
          <Release key={entry.version} entry={entry} />
        ))}
      </div>
    </div>
  );
}
