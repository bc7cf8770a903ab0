/*
 * Draws the menu in which a shell is picked, made the default or searched for again. Picking is
 * left to the caller through onPick, which is why the same rows serve both for switching a
 * terminal and for opening one. The other two actions are handled here and keep the menu open, so
 * that their outcome can be seen in it. A new search writes its result into the query cache, under
 * the key for terminal shells.
 */
import type { ShellList, ShellProfile } from '@pelmor/contract';
import { useMutation } from '@tanstack/react-query';
import { Check, LoaderCircle, RefreshCw, SquareTerminal } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import type { ReactNode } from 'react';
import { toast } from 'sonner';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { classes } from '../elements/classes';
import { menuClasses } from '../elements/menuClasses';
import { focusOnceShown } from '../focus/focusOnceShown';
import { rememberPlace } from '../focus/rememberPlace';
import { setDefaultShell } from './useTerminalShells';

interface ShellMenuProps {
  /**
   * Undefined means that the shells are still being looked for, and shows a spinner; an empty list
   * means that none were found.
   */
  list: ShellList | undefined;
  /**
   * Undefined puts the tick on no row.
   */
  current: string | undefined;
  /**
   * Decides the heading, and whether the keyboard goes to the terminal when the menu closes.
   */
  isSwitching: boolean;
  onPick(shellId: string): void;
}

async function makeDefault({ id, name }: ShellProfile): Promise<void> {
  // The message waits for this, so it never announces a default that failed to be set.
  await setDefaultShell(id);
  toast.success(`${name} is now the default shell`, { description: 'New terminals will start in it.' });
}

/**
 * Views of the terminals behind are mounted as well but inert, so the selector passes over their
 * input fields and finds the one in front. It is a function because the field may not exist yet
 * when the menu closes.
 */
const shownTerminal = () => document.querySelector<HTMLElement>('.xterm textarea:not([inert] *)');

/** The keyboard goes on in the terminal. One whose shell did not start is drawn only for another shell. */
function focusTerminal(event: Event): void {
  // Otherwise the menu would give the focus back to its trigger.
  event.preventDefault();
  focusOnceShown(rememberPlace(), shownTerminal);
}

export function ShellMenu({ list, current, isSwitching, onPick }: ShellMenuProps): ReactNode {
  const rescan = useMutation({
    mutationFn: () => bridge.terminal.listShells(true),
    // The answer is already the full result, so it goes straight into the cache without another
    // request.
    onSuccess: (found) => getQueryClient().setQueryData(cacheKeys.terminalShells(), found),
  });
  return (
    <DropdownMenu.Content
      align="end"
      sideOffset={4}
      collisionPadding={8}
      onCloseAutoFocus={isSwitching ? focusTerminal : undefined}
      className={classes(menuClasses.panel, 'max-h-(--radix-dropdown-menu-content-available-height) w-75')}
    >
      <DropdownMenu.Label className="px-2 py-1 text-xs text-text-muted">
        {isSwitching ? 'Switch this terminal to' : 'Open a new terminal in'}
      </DropdownMenu.Label>
      {!list?.shells.length && (
        <p className="flex items-center gap-2 px-2 py-1 text-text-muted">
          {!list && <LoaderCircle size={13} className="animate-spin" />}
          {list ? 'No shells found.' : 'Finding shells…'}
        </p>
      )}
      {list?.shells.map((shell) => (
        <div key={shell.id} className="group flex items-center">
          <DropdownMenu.Item
            title={[shell.path, ...shell.args].join(' ')}
            className={classes(menuClasses.row, 'h-auto min-w-0 flex-1 py-[3px]')}
            onSelect={() => onPick(shell.id)}
          >
            {shell.id === current ? (
              <Check size={14} className="text-accent" />
            ) : (
              <SquareTerminal size={14} className="text-text-muted" />
            )}
            <span className="min-w-0 flex-1">
              <span className={classes('block truncate', shell.id === current && 'font-semibold')}>
                {shell.name}
              </span>
              <span className="block truncate font-mono text-xs text-text-muted">{shell.path}</span>
            </span>
            {shell.id === list.defaultId && (
              <span className="rounded-[3px] bg-active px-1.5 text-xs">Default</span>
            )}
          </DropdownMenu.Item>
          {shell.id !== list.defaultId && (
            <DropdownMenu.Item
              className={classes(
                menuClasses.row,
                'text-xs opacity-0 group-focus-within:opacity-100 group-hover:opacity-100',
              )}
              onSelect={(event) => {
                // Selecting an item normally closes the menu; this keeps it open.
                event.preventDefault();
                void makeDefault(shell);
              }}
            >
              Set as default
            </DropdownMenu.Item>
          )}
        </div>
      ))}
      <DropdownMenu.Separator className={menuClasses.separator} />
      <DropdownMenu.Item
        className={menuClasses.row}
        disabled={rescan.isPending}
        onSelect={(event) => {
          // Keeps the menu open, so that the spinning icon shows the search going on. The item is
          // disabled meanwhile, which prevents a second search alongside the first.
          event.preventDefault();
          rescan.mutate();
        }}
      >
        <RefreshCw size={13} className={classes(rescan.isPending && 'animate-spin')} />
        Rescan installed shells
      </DropdownMenu.Item>
    </DropdownMenu.Content>
  );
}
