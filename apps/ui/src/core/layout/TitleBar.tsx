import { Settings } from 'lucide-react';
import type { ReactNode } from 'react';
import { runNamed } from '../commands/commands';
import { IconButton } from '../elements/Button';
import { Logo } from '../elements/Logo';
import { Tip } from '../elements/Tip';
import { isMac } from '../helpers/isMac';
import { Slot } from '../slots/Slot';
import { WindowMenu } from './WindowMenu';

export function TitleBar(): ReactNode {
  return (
    <header className="drag-region flex h-8 shrink-0 items-center gap-1 border-b border-border bg-titlebar-bg px-1.5 text-titlebar-fg">
      {isMac ? (
        <div className="w-[72px] shrink-0" />
      ) : (
        <>
          <span className="flex size-6 shrink-0 items-center justify-center max-[280px]:hidden">
            <Logo size={18} />
          </span>
          <WindowMenu />
        </>
      )}
      <Slot name="titleBarLeft" />
      <div className="no-drag ml-auto flex items-center gap-0.5">
        <Slot name="titleBarRight" />
        <Tip label="Settings" side="bottom" align="end">
          <IconButton label="Settings" onClick={() => runNamed('openSettings')}>
            <Settings size={14} />
          </IconButton>
        </Tip>
      </div>
    </header>
  );
}
