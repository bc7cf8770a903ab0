import { ChevronRight, Menu } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import type { ReactNode } from 'react';
import { commandNamed } from '../commands/commands';
import { shortcutLabel } from '../commands/keyboardShortcuts';
import { runCommand } from '../commands/runCommand';
import { IconButton } from '../elements/Button';
import { classes } from '../elements/classes';
import { menuClasses } from '../elements/menuClasses';
import { useMenuFocusReturn } from '../focus/useMenuFocusReturn';
import { menus, throughCore } from './menus';

function MenuItem({ name }: { name: string }): ReactNode {
  if (name === '-') return <DropdownMenu.Separator className={menuClasses.separator} />;
  const command = commandNamed(name);
  if (!command) return null;
  return (
    <DropdownMenu.Item
      className={menuClasses.row}
      disabled={command.condition?.() === false}
      onSelect={() => void runCommand({ ...command, action: throughCore[name] ?? command.action })}
    >
      {command.icon && <command.icon size={14} className="shrink-0 text-text-muted" />}
      {command.label}
      <span className="ml-auto text-xs text-text-muted">
        {command.shortcut && shortcutLabel(command.shortcut)}
      </span>
    </DropdownMenu.Item>
  );
}

/** The application's own menu, where the system shows none. */
export function WindowMenu(): ReactNode {
  const focusReturn = useMenuFocusReturn();
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild {...focusReturn.trigger}>
        <IconButton label="Menu" className="no-drag data-[state=open]:bg-active data-[state=open]:text-text">
          <Menu size={14} />
        </IconButton>
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        {/* Narrow, so that its menus have room beside it in the smallest window. */}
        <DropdownMenu.Content
          {...focusReturn.content}
          align="start"
          sideOffset={4}
          className={classes(menuClasses.panel, 'min-w-24')}
        >
          {menus.map(({ label, icon: Icon, items }) => (
            <DropdownMenu.Sub key={label}>
              <DropdownMenu.SubTrigger className={menuClasses.row}>
                <Icon size={14} className="text-text-muted" />
                {label}
                <ChevronRight size={14} className="ml-auto text-text-muted" />
              </DropdownMenu.SubTrigger>
              <DropdownMenu.Portal>
                <Submenu>
                  {items.map((name, place) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
                    <MenuItem key={place} name={name} />
                  ))}
                </Submenu>
              </DropdownMenu.Portal>
            </DropdownMenu.Sub>
          ))}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}

/** A small window that is zoomed in has no room beside the first menu, so there it lies over it. */
function Submenu(properties: DropdownMenu.DropdownMenuSubContentProps): ReactNode {
  const hasRoom = innerWidth >= 380;
  return (
    <DropdownMenu.SubContent
      {...properties}
      className={classes(menuClasses.panel, 'max-h-(--radix-popper-available-height)')}
      style={hasRoom ? undefined : { minWidth: 0, maxWidth: 'calc(100vw - 40px)', whiteSpace: 'nowrap' }}
      sideOffset={hasRoom ? 1 : -92}
      alignOffset={-5}
    />
  );
}
