/*
 * Shows where a document lies as a row of folder names that ends with the file's own. Each folder
 * name opens a menu of that folder's content, and a file picked there opens in the main tab. The
 * row scrolls sideways without a visible scroll bar and is kept at its end, where the file name
 * stands.
 */
import { ChevronRight, Folder } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import { Fragment, type ReactNode, useEffect, useRef } from 'react';
import { rememberPlace } from '../focus/rememberPlace';
import { openFileInMainTab } from '../tabs/openFileInMainTab';
import type { breadcrumbPath } from './breadcrumbPath';
import { FolderMenuItems, folderMenuClasses } from './FolderMenuItems';

/**
 * Asks for a preview tab that takes the focus. The place is remembered at the moment of the
 * choice, before the focus moves.
 */
const openFile = (path: string) =>
  openFileInMainTab(path, { place: rememberPlace(), isPreview: true, takesFocus: true });

/** A folder of the path, whose content it lists. */
function BreadcrumbSegment({ label, folderPath }: { label: string; folderPath: string }): ReactNode {
  // Not modal, so the rest of the page can still be used while a menu is open.
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger className="max-w-48 shrink-0 truncate rounded px-1 hover:bg-hover hover:text-text data-[state=open]:bg-active data-[state=open]:text-text">
        {label}
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content align="start" sideOffset={4} collisionPadding={6} className={folderMenuClasses}>
          <FolderMenuItems folderPath={folderPath} onOpenFile={(path) => void openFile(path)} />
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}

/** The way from the project's folder to a document. */
export function Breadcrumbs({ path }: { path: NonNullable<ReturnType<typeof breadcrumbPath>> }): ReactNode {
  const { root, projectName, segments } = path;
  const bar = useRef<HTMLElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another path has another end.
  useEffect(() => {
    // Runs again when the joined path changes. The array itself may be a new one on each render,
    // so it would be a poor dependency.
    const element = bar.current;
    if (!element) return;
    // Called once at the start, and again whenever the bar has more room or less. The end says most.
    const observer = new ResizeObserver(() => {
      // More than the bar can scroll; the browser stops at the end.
      element.scrollLeft = element.scrollWidth;
    });
    observer.observe(element);
    // Without this, each new path would leave another observer on the same bar.
    return () => observer.disconnect();
  }, [segments.join('/')]);

  // Focus reached by keyboard scrolls its folder into view, since the bar may have it cut off at
  // the left.
  return (
    <nav
      ref={bar}
      aria-label="Path"
      onFocus={({ target }) => target.scrollIntoView({ block: 'nearest', inline: 'nearest' })}
      className="flex min-w-0 items-center overflow-x-auto [scrollbar-width:none]"
    >
      <Folder size={12} className="mr-0.5 shrink-0" />
      <BreadcrumbSegment label={projectName} folderPath={root} />
      {segments.map((segment, place) => {
        // With the root /work/app and the segments docs and plan.md, place 0 gives /work/app/docs.
        // The full path also makes a unique key where two folders share a name.
        const folderPath = [root, ...segments.slice(0, place + 1)].join('/');
        // The last segment is the document, which has no content to list and so stays plain text.
        const isFile = place === segments.length - 1;
        return (
          <Fragment key={folderPath}>
            <ChevronRight size={12} className="shrink-0 opacity-60" />
            {isFile ? (
              <span className="max-w-3/4 shrink-0 truncate px-1 text-text">{segment}</span>
            ) : (
              <BreadcrumbSegment label={segment} folderPath={folderPath} />
            )}
          </Fragment>
        );
      })}
    </nav>
  );
}
