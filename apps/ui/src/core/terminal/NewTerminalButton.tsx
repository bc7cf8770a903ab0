/*
 * Offers two ways to a terminal: a plus button that starts one at once, and a menu of shells
 * beside it. What a choice in the menu does depends on the bottom panel's active tab. If that is a
 * terminal, its shell is switched and the tab list read again; otherwise a new terminal starts in
 * the chosen shell.
 */
import { ChevronDown, Plus } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import type { ReactNode } from 'react';
import { toast } from 'sonner';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { refresh } from '../cache/refresh';
import { Tip } from '../elements/Tip';
import { rememberPlace } from '../focus/rememberPlace';
import { fileName } from '../helpers/paths';
import { usePanelStore } from '../panels/usePanelStore';
import { newTerminalTab } from '../tabs/panelTabs';
import { useActiveTab } from '../tabs/usePanelTabs';
import { ShellMenu } from './ShellMenu';
import { useAttachedShells, useTerminalShells } from './useTerminalShells';

/**
 * The suffix goes in either case of letters: both pwsh.exe and pwsh.EXE are shown as pwsh.
 */
const shellShortName = (id = ''): string => fileName(id).replace(/\.exe$/i, '');
const BUTTON = 'flex h-6 items-center gap-1 rounded px-1 text-text-muted hover:bg-hover hover:text-text';

async function switchShell(tabId: string, shell: string): Promise<void> {
  await bridge.terminal
    .switchShell(tabId, shell)
    .catch(({ message }: Error) => toast.error("Couldn't switch shell", { description: message }));
  // Runs after a failure too, since the catch above has turned it into a message, so the list is
  // reread whichever way the switch went.
  await refresh(cacheKeys.panelTabs('bottom'));
}

/** Starts a terminal, and chooses the shell of the one that shows. */
export function NewTerminalButton({ variant }: { variant: 'icon' | 'row' }): ReactNode {
  const { data: list } = useTerminalShells(usePanelStore((store) => store.bottomPanelOpen));
  const tab = useActiveTab('bottom');
  const active = tab?.type === 'terminal' ? tab : null;
  const attached = useAttachedShells((shells) => shells[active?.id ?? '']);
  // The tab's own choice comes first, then the shell reported when the terminal was attached, then
  // the default. Without an active terminal it stays undefined: the menu ticks no shell, and the
  // trigger shows the default's name.
  const current = active ? (active.meta?.shell ?? attached ?? list?.defaultId) : undefined;
  const defaultName = shellShortName(list?.defaultId);
  const chooserTip = active ? "Switch this terminal's shell" : 'Choose a shell';
  const pick = (shell: string) => {
    // Any shell will do for a new terminal, whereas picking the one that already runs in the
    // active terminal does nothing.
    if (!active) void newTerminalTab(rememberPlace(), shell);
    else if (shell !== current) void switchShell(active.id, shell);
  };
  return (
    <div className="mx-0.5 flex shrink-0 items-center justify-between whitespace-nowrap">
      <Tip label={defaultName ? `New terminal (${defaultName})` : 'New terminal'} align="end">
        <button
          type="button"
          aria-label="New terminal"
          className={BUTTON}
          onClick={() => void newTerminalTab(rememberPlace())}
        >
          <Plus size={14} />
          {variant === 'row' && 'New terminal'}
        </button>
      </Tip>
      <DropdownMenu.Root modal={false}>
        <Tip label={chooserTip} align="end">
          <DropdownMenu.Trigger aria-description={chooserTip} className={`${BUTTON} group min-w-0`}>
            <span className="max-w-[90px] truncate font-mono text-xs">
              {shellShortName(current) || defaultName}
            </span>
            <ChevronDown size={12} className="shrink-0 group-data-[state=open]:rotate-180" />
          </DropdownMenu.Trigger>
        </Tip>
        <DropdownMenu.Portal>
          <ShellMenu list={list} current={current} isSwitching={active !== null} onPick={pick} />
        </DropdownMenu.Portal>
      </DropdownMenu.Root>
    </div>
  );
}
