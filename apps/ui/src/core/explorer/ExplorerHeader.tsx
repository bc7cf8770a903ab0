import type { FileTreeNode } from '@pelmor/contract';
import { ChevronRight, ChevronsDownUp, ChevronsUpDown, FilePlus, FolderPlus } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '../elements/Button';
import { classes } from '../elements/classes';
import { Tip } from '../elements/Tip';
import { rememberPlace } from '../focus/rememberPlace';
import { collapseAll, expandAll } from './folders';
import { startCreating } from './naming';
import { showFileMenu } from './showFileMenu';
import { useExplorerStore } from './useExplorerStore';

interface HeaderButtonProps {
  label: string;
  icon: typeof FilePlus;
  onClick: () => void;
}

const HeaderButton = ({ label, icon: Icon, onClick }: HeaderButtonProps): ReactNode => (
  <Tip label={label} side="bottom" align="end">
    <IconButton label={label} className="size-5" onClick={onClick}>
      <Icon size={14} />
    </IconButton>
  </Tip>
);

/** Stands for the project's own folder, above its rows. */
export function ExplorerHeader({ root }: { root: FileTreeNode }): ReactNode {
  const { isRootOpen, isAllExpanded } = useExplorerStore();
  const toggleAll = () => {
    useExplorerStore.setState({ isAllExpanded: !isAllExpanded });
    if (isAllExpanded) collapseAll(root.path, { includeSelf: false });
    else void expandAll(root.path);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: The menu's commands are also on the buttons inside.
    <div
      className="flex h-[22px] shrink-0 items-center gap-0.5 pr-1.5"
      onContextMenu={(event) => {
        event.preventDefault();
        event.stopPropagation();
        showFileMenu(root.path);
      }}
    >
      <button
        type="button"
        aria-expanded={isRootOpen}
        title={root.path}
        className="flex h-full min-w-0 flex-1 items-center gap-1 pl-[7px] font-semibold"
        onClick={() => useExplorerStore.setState({ isRootOpen: !isRootOpen })}
      >
        <ChevronRight
          size={16}
          className={classes(
            'shrink-0 text-text-muted transition-transform duration-75',
            isRootOpen && 'rotate-90',
          )}
        />
        <span className="truncate">{root.name}</span>
      </button>
      <HeaderButton
        label="New File"
        icon={FilePlus}
        onClick={() => void startCreating('file', root.path, rememberPlace())}
      />
      <HeaderButton
        label="New Folder"
        icon={FolderPlus}
        onClick={() => void startCreating('folder', root.path, rememberPlace())}
      />
      <HeaderButton
        label={isAllExpanded ? 'Collapse all' : 'Expand all'}
        icon={isAllExpanded ? ChevronsDownUp : ChevronsUpDown}
        onClick={toggleAll}
      />
    </div>
  );
}
