/*
 * Lists a folder's entries as items of a dropdown menu, reading them through the bridge. A folder
 * becomes a submenu that renders the same component for its own path, so a deeper level is read
 * only when its submenu opens. A file becomes an item that hands its full path to `onOpenFile`,
 * which is passed down unchanged through the levels.
 */
import { useQuery } from '@tanstack/react-query';
import { ChevronRight, Folder } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import type { ReactNode } from 'react';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { classes } from '../elements/classes';
import { renderFileTreeIcon } from '../elements/FileIcon';
import { menuClasses } from '../elements/menuClasses';

/**
 * Exported because `FolderMenuItems` renders bare items: whoever shows the first level has to
 * supply the panel around them.
 */
export const folderMenuClasses = classes(menuClasses.panel, 'max-h-72 max-w-80 min-w-45');

interface FolderMenuItemsProps {
  folderPath: string;
  onOpenFile: (path: string) => void;
}

/**
 * Disabled, so the keyboard and the pointer can't choose it like an entry.
 */
const Notice = ({ children }: { children: string }): ReactNode => (
  <DropdownMenu.Item disabled className={menuClasses.row}>
    {children}
  </DropdownMenu.Item>
);

/**
 * The fixed width lines up the names, whichever icon stands before them.
 */
const Icon = ({ children }: { children: ReactNode }): ReactNode => (
  <span className="flex w-5 shrink-0 justify-center">{children}</span>
);

/** What lies in a folder; its folders open beside it. */
export function FolderMenuItems({ folderPath, onOpenFile }: FolderMenuItemsProps): ReactNode {
  // With a `gcTime` of 0 the list is dropped once no menu shows it, so a folder that is opened
  // again is read anew.
  const { data: entries, isPending } = useQuery({
    queryKey: cacheKeys.folderEntries(folderPath),
    queryFn: () => bridge.files.expandDir(folderPath),
    gcTime: 0,
    retry: false,
    refetchInterval: false,
  });
  if (isPending) return <Notice>Loading…</Notice>;
  // A read that failed leaves `entries` undefined and ends here as well, at once, as nothing is
  // retried.
  if (!entries?.length) return <Notice>Empty folder</Notice>;
  return entries.map(({ type, name, path }) =>
    type === 'folder' ? (
      <DropdownMenu.Sub key={path}>
        <DropdownMenu.SubTrigger className={menuClasses.row}>
          <Icon>
            <Folder size={14} className="text-text-muted" />
          </Icon>
          <span className="truncate">{name}</span>
          <ChevronRight size={14} className="ml-auto shrink-0 text-text-muted" />
        </DropdownMenu.SubTrigger>
        <DropdownMenu.Portal>
          <DropdownMenu.SubContent
            className={folderMenuClasses}
            sideOffset={2}
            alignOffset={-4}
            collisionPadding={6}
          >
            <FolderMenuItems folderPath={path} onOpenFile={onOpenFile} />
          </DropdownMenu.SubContent>
        </DropdownMenu.Portal>
      </DropdownMenu.Sub>
    ) : (
      <DropdownMenu.Item key={path} className={menuClasses.row} onSelect={() => onOpenFile(path)}>
        <Icon>{renderFileTreeIcon(name)}</Icon>
        <span className="truncate">{name}</span>
      </DropdownMenu.Item>
    ),
  );
}
