/*
 * Renders a plugin's readme as Markdown. `Documentation` picks the text, its `resolve` rewrites
 * each address on the way to the renderer, and `components` replaces the plain table.
 */
import { serverAddresses } from '@pelmor/contract';
import { repositoryPath } from '@pelmor/engine';
import { useQuery } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { type Components, defaultUrlTransform } from 'react-markdown';
import { bridge } from '../../bridge';
import { cacheKeys } from '../../cache/cacheKeys';
import { proseClasses } from '../../editors/pelmor/proseClasses';
import { Markdown } from '../../elements/Markdown';
import { Nothing } from './Nothing';
import { resolveReadmeLink } from './resolveReadmeLink';

/**
 * The wrapper lets a wide table scroll within its own box instead of stretching the page.
 */
const components: Components = {
  table: ({ children }) => (
    <div className="overflow-x-auto rounded-md border border-line">
      <table className="border-hidden [&_th]:text-left [&_th]:text-xs [&_th]:text-text-muted [&_th]:uppercase [&_tr:hover]:bg-hover">
        {children}
      </table>
    </div>
  ),
};

/** The repository's README, else the text that the plugin's record has. */
export function Documentation({ repo = '', content }: { repo?: string; content: string }): ReactNode {
  const { data: fetched, isLoading } = useQuery({
    queryKey: cacheKeys.extensionFile('readme', repo),
    queryFn: () => bridge.extensions.fetchReadme(repo),
    enabled: repo !== '',
    refetchInterval: false,
  });
  if (isLoading) return <Nothing title="Loading documentation..." />;
  if (!fetched && !content) return <Nothing title="No documentation">This plugin has no readme.</Nothing>;
  const { downloads, rawFiles } = serverAddresses();
  // Falsy when the text comes from the record, and then no base is passed on and relative
  // addresses stay as written.
  const repository = fetched && repositoryPath(repo);
  const resolve = (url: string, attribute: string) => {
    // An image needs the file itself, a link the page that shows it. As a `src`, `docs/a.png`
    // becomes `docs/a.png` below `HEAD` on the raw file server; `HEAD` stands for the default
    // branch.
    const base =
      attribute === 'src' ? `${rawFiles}/${repository}/HEAD` : `${downloads}/${repository}/blob/HEAD`;
    // `defaultUrlTransform` returns an empty string for protocols it doesn't allow, such as
    // `javascript:`. `undefined` then drops the attribute, where an empty link would lead to the
    // current page.
    return defaultUrlTransform(resolveReadmeLink(url, repository && base)) || undefined;
  };
  return (
    <div className={proseClasses}>
      <Markdown components={components} urlTransform={resolve}>
        {fetched || content}
      </Markdown>
    </div>
  );
}
