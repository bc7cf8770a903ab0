import { ArrowRightToLine, Plus, SquareTerminal, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { shortcutLabel } from '../commands/keyboardShortcuts';
import { IconButton } from '../elements/Button';
import { classes } from '../elements/classes';
import { KeyCombo } from '../elements/KeyCombo';
import { Tip } from '../elements/Tip';
import { focusOnceShown } from '../focus/focusOnceShown';
import { rememberPlace } from '../focus/rememberPlace';
import {
  type ResponsePanelPosition,
  setResponsePanelPosition,
  useResponsePanelPosition,
} from '../panels/responsePanelPosition';
import { SplitPanel } from '../panels/SplitPanel';
import { BOTTOM_PANEL_MIN_PX, RIGHT_PANEL_MIN_PX, useMinSizePercent } from '../panels/useMinSizePercent';
import { usePanelStore } from '../panels/usePanelStore';
import { SidebarTabBar } from '../sidebar/SidebarTabBar';
import { SidebarViews } from '../sidebar/SidebarViews';
import { Slot } from '../slots/Slot';
import { openNewDocument } from '../tabs/openNewDocument';
import { TabsBar } from '../tabs/TabsBar';
import { closePanelTab, showTabOf } from '../tabs/tabActions';
import { usePanelTabs } from '../tabs/usePanelTabs';
import { PanelView } from './PanelView';
import { showBottomPanel, showTerminalView } from './panelActions';

function MainPanel(): ReactNode {
  const tip = (
    <span className="flex items-center gap-2">
      New Pelmor File <KeyCombo keys={shortcutLabel('NewFile')} size="sm" />
    </span>
  );
  return (
    <main className="flex h-full flex-col">
      <div className="flex h-8 shrink-0 items-center border-b border-border bg-panel">
        <TabsBar panel="main" />
        <Slot name="mainPanelActions" />
        <Tip label={tip} side="bottom" align="end">
          <IconButton label="New Pelmor File" className="mx-1" onClick={() => void openNewDocument()}>
            <Plus size={15} />
          </IconButton>
        </Tip>
      </div>
      <div className="flex min-h-0 flex-1 has-[>[data-is-below]]:flex-col">
        <div id="main-editor" tabIndex={-1} className="relative min-h-0 min-w-0 flex-1 bg-bg">
          <PanelView panelId="main" />
          <Slot name="overMainPanel" />
        </div>
        <Slot name="mainPanelAside" />
      </div>
    </main>
  );
}

function TerminalList(): ReactNode {
  const { data } = usePanelTabs('bottom');
  const tabs = data?.tabs ?? [];
  return (
    <div
      data-panel="bottom"
      className="flex w-[15em] shrink-0 flex-col gap-0.5 overflow-y-auto border-l border-border p-1"
    >
      {tabs.map((tab, index) => (
        <div
          key={tab.id}
          className={classes(
            'group flex h-6 items-center gap-1 rounded pl-1.5 hover:bg-hover',
            tab.id === data?.activeTabId && 'bg-active',
          )}
        >
          <button
            type="button"
            className="flex min-w-0 flex-1 items-center gap-1.5"
            onClick={() => void showTabOf('bottom', tab)}
          >
            <SquareTerminal size={13} className="shrink-0 text-text-muted" />
            <span className="truncate">{tab.title || `Terminal ${index + 1}`}</span>
          </button>
          <button
            type="button"
            aria-label={`Close ${tab.title || `Terminal ${index + 1}`}`}
            className="flex size-5 items-center justify-center opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
            onClick={() => void closePanelTab('bottom', tab.id)}
          >
            <X size={12} />
          </button>
        </div>
      ))}
      <Slot name="newTerminal" variant="row" />
    </div>
  );
}

function MoveResponses({ to }: { to: ResponsePanelPosition }): ReactNode {
  const label = `Move to ${to}`;
  const move = () => {
    setResponsePanelPosition(to);
    // The panel is drawn anew there, and the keyboard goes with it.
    focusOnceShown(rememberPlace(), () => document.querySelector<HTMLElement>(`[data-moves-from=${to}]`));
  };
  return (
    <Tip label={label} align="end">
      <IconButton
        label={label}
        data-moves-from={to === 'right' ? 'bottom' : 'right'}
        className="mr-1 ml-auto"
        onClick={move}
      >
        <ArrowRightToLine size={14} className={classes(to === 'bottom' && 'rotate-90')} />
      </IconButton>
    </Tip>
  );
}

/** The bottom panel while the response panel sits on the right: terminals alone. */
function TerminalPanel(): ReactNode {
  return (
    <section aria-label="Bottom panel" className="flex h-full flex-col bg-bg">
      <div className="flex h-8 shrink-0 items-center border-b border-border bg-panel">
        <TabsBar panel="bottom" />
        <Slot name="newTerminal" variant="icon" />
      </div>
      <div className="min-h-0 flex-1">
        <PanelView panelId="bottom" />
      </div>
    </section>
  );
}

/** The bottom panel while the response panel sits there too: one of the two shows. */
function SharedBottomPanel(): ReactNode {
  const view = usePanelStore((store) => store.bottomActiveView);
  const showSidebar = () => {
    const panels = usePanelStore.getState();
    panels.setBottomActiveView('sidebar');
    panels.openBottomPanel();
  };
  return (
    <section aria-label="Bottom panel" className="flex h-full flex-col bg-bg">
      <div className="flex h-8 shrink-0 items-center border-b border-border bg-panel">
        <SidebarTabBar side="right" forceInactive={view === 'terminal'} onTabClick={showSidebar} />
        <Tip label="Terminal">
          <IconButton label="Terminal" pressed={view === 'terminal'} onClick={() => void showTerminalView()}>
            <SquareTerminal size={14} />
          </IconButton>
        </Tip>
        <MoveResponses to="right" />
      </div>
      <div className="min-h-0 flex-1" hidden={view !== 'sidebar'}>
        <SidebarViews side="right" />
      </div>
      <div className={classes('min-h-0 flex-1', view === 'terminal' ? 'flex' : 'hidden')}>
        <div className="min-w-0 flex-1">
          <PanelView panelId="bottom" />
        </div>
        <TerminalList />
      </div>
    </section>
  );
}

/** The response panel and the document's history, while they sit on the right. */
function RightPanel(): ReactNode {
  return (
    <aside aria-label="Response panel" className="flex h-full flex-col bg-panel">
      <div className="flex h-8 items-center border-b border-border">
        <SidebarTabBar side="right" />
        <MoveResponses to="bottom" />
      </div>
      <div className="min-h-0 flex-1">
        <SidebarViews side="right" />
      </div>
    </aside>
  );
}

/** Everything right of the left sidebar. The editors stay mounted wherever the response panel goes. */
export function WorkArea(): ReactNode {
  const { position } = useResponsePanelPosition();
  const bottomOpen = usePanelStore((store) => store.bottomPanelOpen);
  const { closeBottomPanel } = usePanelStore.getState();
  const rightOpen = usePanelStore((store) => store.rightPanelOpen);
  const bottom = useMinSizePercent(BOTTOM_PANEL_MIN_PX, 28, 'vertical');
  const right = useMinSizePercent(RIGHT_PANEL_MIN_PX, 30, 'horizontal');
  const isRight = position === 'right';

  return (
    <div ref={right.groupRef} className="h-full">
      <SplitPanel
        id="persist-3-h"
        label="response panel"
        orientation="horizontal"
        place="after"
        open={rightOpen}
        onOpenChange={(open) => usePanelStore.setState({ rightPanelOpen: open })}
        defaultSize={40}
        minSize={`${right.minSize}%`}
        mainMinSize="20%"
        panel={isRight && <RightPanel />}
      >
        <div ref={bottom.groupRef} className="h-full">
          <SplitPanel
            id="persist-3-v"
            label="bottom panel"
            sizeName={isRight ? 'persist-3-v' : 'per-bottom'}
            orientation="vertical"
            place="after"
            open={bottomOpen}
            onOpenChange={(open) => (open ? void showBottomPanel() : closeBottomPanel())}
            defaultSize={isRight ? 30 : 50}
            minSize={`${bottom.minSize}%`}
            mainMinSize="20%"
            panel={isRight ? <TerminalPanel /> : <SharedBottomPanel />}
          >
            <MainPanel />
          </SplitPanel>
        </div>
      </SplitPanel>
    </div>
  );
}
