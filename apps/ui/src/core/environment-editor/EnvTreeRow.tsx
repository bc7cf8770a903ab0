import { DEFAULT_PROFILE } from '@pelmor/engine';
import { ChevronDown, ChevronRight, Ellipsis, Eye, EyeOff, Folder } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import { type KeyboardEvent, memo, type ReactNode, useRef, useState } from 'react';
import { shallow } from 'zustand/shallow';
import { IconButton } from '../elements/Button';
import { classes } from '../elements/classes';
import { menuClasses } from '../elements/menuClasses';
import { Checkbox, ON_HOVER } from './parts';
import type { EnvSource, SourceRow } from './useEnvSources';
import { visibilityOf } from './visibility';

export type TreeAction =
  | 'select'
  | 'rename'
  | 'duplicate'
  | 'addChild'
  | 'toggleHidden'
  | 'delete'
  | 'toggleCollapse'
  | 'toggleChosen';

export const sourceLabel = ({ relPath, profile }: EnvSource): string =>
  `${relPath}${profile === DEFAULT_PROFILE ? '' : ` · ${profile}`}`;
export const indentOf = ({ ancestors }: SourceRow) => ({ paddingLeft: 6 + 14 * ancestors.length });

export const canRename = ({ source }: SourceRow): boolean =>
  source.relPath === undefined && source.problems.length === 0;

interface EnvTreeRowProps {
  row: SourceRow;
  isSelected: boolean;
  isCollapsed: boolean;
  /** Undefined outside select mode. */
  isChosen: boolean | undefined;
  /** The same function for the life of the row. */
  act(action: TreeAction, id: string): void;
}

/** An environment of the project, or, without a menu, of another project in it. */
function Row({ row, isSelected, isCollapsed, isChosen, act }: EnvTreeRowProps): ReactNode {
  const { node, source, hidden, isHiddenByAncestor } = row;
  const [hasMenu, setHasMenu] = useState(false);
  const chosenAction = useRef<TreeAction | null>(null);
  const isEditable = canRename(row);
  const hasChildren = node.children.length > 0;
  const press = ({ key }: KeyboardEvent) => {
    if (hasChildren && key === (isCollapsed ? 'ArrowRight' : 'ArrowLeft')) act('toggleCollapse', node.id);
    else if (isEditable && key === 'F2') act('rename', node.id);
  };
  const item = (label: string, action: TreeAction) => (
    <DropdownMenu.Item
      className={menuClasses.row}
      onSelect={() => {
        chosenAction.current = action;
      }}
    >
      {label}
    </DropdownMenu.Item>
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the actions button opens the same menu
    <div
      style={indentOf(row)}
      className={classes(
        'group flex min-h-6 items-center gap-0.5 pr-1',
        isSelected ? 'bg-active' : 'hover:bg-hover',
      )}
      onContextMenu={(event) => {
        event.preventDefault();
        setHasMenu(isEditable);
      }}
    >
      {isEditable && isChosen !== undefined && (
        <Checkbox
          label={`Choose ${node.name}`}
          checked={isChosen}
          onChange={() => act('toggleChosen', node.id)}
        />
      )}
      <IconButton
        label={isCollapsed ? 'Expand' : 'Collapse'}
        tabIndex={-1}
        className={classes('size-4', !hasChildren && 'invisible')}
        onClick={() => act('toggleCollapse', node.id)}
      >
        {isCollapsed ? <ChevronRight size={13} /> : <ChevronDown size={13} />}
      </IconButton>
      <button
        type="button"
        data-environment={node.id}
        aria-current={isSelected}
        tabIndex={isSelected ? 0 : -1}
        className="min-w-0 flex-1 py-0.5 text-left -outline-offset-1"
        onClick={() => act('select', node.id)}
        onKeyDown={press}
      >
        <span className={classes('block truncate', hidden && 'text-text-muted')}>{node.name}</span>
        {source.relPath === undefined ? (
          isSelected && <span className="block truncate text-xs text-text-muted">{node.displayName}</span>
        ) : (
          <span className="block truncate text-xs text-text-muted">
            <Folder size={10} className="mr-1 inline" />
            {sourceLabel(source)}
          </span>
        )}
      </button>
      {isEditable && (hidden || isHiddenByAncestor) && (
        <IconButton
          label={node.intermediate ? 'Hidden from env picker — click to show' : visibilityOf(row).tip}
          title={node.intermediate ? 'Hidden from env picker — click to show' : visibilityOf(row).tip}
          tabIndex={-1}
          className="size-5"
          onClick={() => act('toggleHidden', node.id)}
        >
          {hidden ? <EyeOff size={12} /> : <Eye size={12} />}
        </IconButton>
      )}
      <span className="px-0.5 text-xs text-text-muted tabular-nums">{node.variables.length}</span>
      {isEditable && (
        <DropdownMenu.Root modal={false} open={hasMenu} onOpenChange={setHasMenu}>
          <DropdownMenu.Trigger asChild>
            <IconButton
              label="Environment actions"
              title="Environment actions"
              tabIndex={isSelected ? 0 : -1}
              className={classes('size-5', !hasMenu && ON_HOVER)}
            >
              <Ellipsis size={13} />
            </IconButton>
          </DropdownMenu.Trigger>
          <DropdownMenu.Portal>
            <DropdownMenu.Content
              align="start"
              className={menuClasses.panel}
              // Only once the menu has gone: giving the focus back would end a renaming at once.
              onCloseAutoFocus={(event) => {
                const action = chosenAction.current;
                chosenAction.current = null;
                if (action && action !== 'toggleHidden') event.preventDefault();
                if (action) act(action, node.id);
              }}
            >
              {item('Rename', 'rename')}
              {item('Duplicate', 'duplicate')}
              {item('Add child environment', 'addChild')}
              {item(hidden ? 'Show in env picker' : 'Hide from env picker', 'toggleHidden')}
              <DropdownMenu.Separator className={menuClasses.separator} />
              {item('Delete', 'delete')}
            </DropdownMenu.Content>
          </DropdownMenu.Portal>
        </DropdownMenu.Root>
      )}
    </div>
  );
}

const looksOf = ({ row, isSelected, isCollapsed, isChosen }: EnvTreeRowProps) => [
  row.node,
  row.path,
  row.hidden,
  row.isHiddenByAncestor,
  row.source.problems.length,
  isSelected,
  isCollapsed,
  isChosen,
];

/** A key in a value makes all rows anew, and changes the node of one. */
export const EnvTreeRow = memo(Row, (before, after) => shallow(looksOf(before), looksOf(after)));
