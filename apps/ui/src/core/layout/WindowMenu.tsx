import { ChevronRight, Menu } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import type { ReactNode } from 'react';
import { commandNamed } from '../commands/commands';
import { runCommand } from '../commands/runCommand';
import { IconButton } from '../elements/Button';
import { menus } from './menus';

const PANEL = 'z-50 min-w-64 rounded border border-border bg-menu-bg p-1 shadow-lg shadow-ui-shadow no-drag';
const ROW =
  'flex h-6 items-center gap-6 rounded px-2 outline-none data-disabled:opacity-45 data-highlighted:bg-menu-hover data-[state=open]:bg-menu-hover';

function MenuItem({ name }: { name: string }): ReactNode {
  if (name === '-') return <DropdownMenu.Separator className="my-1 h-px bg-menu-separator" />;
  const command = commandNamed(name);
  if (!command) return null;
  return (
    <DropdownMenu.Item
      className={ROW}
      disabled={command.condition?.() === false}
      onSelect={() => void runCommand(command)}
    >
      {command.label}
      <span className="ml-auto text-xs text-text-muted">{command.shownKey}</span>
    </DropdownMenu.Item>
  );
}

/** The application's own menu, where the system shows none. */
export function WindowMenu(): ReactNode {
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>
        <IconButton label="Menu" className="no-drag data-[state=open]:bg-active data-[state=open]:text-text">
          <Menu size={14} />
        </IconButton>
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content align="start" sideOffset={4} className={PANEL}>
          {menus.map(({ label, items }) => (
            <DropdownMenu.Sub key={label}>
              <DropdownMenu.SubTrigger className={ROW}>
                {label}
                <ChevronRight size={14} className="ml-auto text-text-muted" />
              </DropdownMenu.SubTrigger>
              <DropdownMenu.Portal>
                <DropdownMenu.SubContent className={PANEL} sideOffset={4} alignOffset={-5}>
                  {items.map((name, place) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
                    <MenuItem key={place} name={name} />
                  ))}
                </DropdownMenu.SubContent>
              </DropdownMenu.Portal>
            </DropdownMenu.Sub>
          ))}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
