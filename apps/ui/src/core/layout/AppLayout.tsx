import { useQuery } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { useAutoSave } from '../drafts/useAutoSave';
import { showLeftPanel, toggleLeftPanel, useIsLeftPanelShown, useIsNarrowWindow } from '../panels/leftPanel';
import { useIsResponsePanelOpen, useIsTerminalPanelOpen } from '../panels/responsePanelPosition';
import { SplitPanel } from '../panels/SplitPanel';
import { usePanelStore } from '../panels/usePanelStore';
import { SidebarPanelHeader } from '../sidebar/SidebarPanelHeader';
import { SidebarTabBar } from '../sidebar/SidebarTabBar';
import { SidebarViews } from '../sidebar/SidebarViews';
import { useSidebarTabsPositionStore } from '../sidebar/useSidebarTabsPositionStore';
import { useFocusInProject } from '../tabs/useFocusInProject';
import { AboutDialog } from './AboutDialog';
import { toggleResponsePanel, toggleTerminal } from './panelActions';
import { StatusBar } from './StatusBar';
import { TitleBar } from './TitleBar';
import { UnsavedChangesPrompt } from './UnsavedChangesPrompt';
import { useBottomPanelPerProject } from './useBottomPanelPerProject';
import { useRightPanelPerTab } from './useRightPanelPerTab';
import { useWindowTitle } from './useWindowTitle';
import { WorkArea } from './WorkArea';

export const versionQuery = { queryKey: cacheKeys.version(), queryFn: () => bridge.getVersion() };

/** Apart from the layout, which would else be drawn anew with every change of tabs. */
function PanelsFollowTabs(): ReactNode {
  useRightPanelPerTab();
  useBottomPanelPerProject();
  useFocusInProject();
  useWindowTitle();
  return null;
}

/** The whole window. */
export function AppLayout(): ReactNode {
  const { data: version = '' } = useQuery({ ...versionQuery, refetchInterval: false });
  const { closeLeftPanel } = usePanelStore.getState();
  const isLeftShown = useIsLeftPanelShown();
  const isNarrow = useIsNarrowWindow();
  const isTerminalShown = useIsTerminalPanelOpen();
  const isResponseShown = useIsResponsePanelOpen();
  const tabsAtSide = useSidebarTabsPositionStore((store) => store.position) === 'side';
  useAutoSave();
  const leftPanel = { collapsed: !isLeftShown, toggle: toggleLeftPanel };

  return (
    <div className="flex h-full flex-col">
      <TitleBar />
      <div className="flex min-h-0 flex-1">
        {tabsAtSide && (
          <aside aria-label="Left panel views" className="flex">
            <SidebarTabBar side="left" vertical panel={leftPanel} forceInactive={!isLeftShown} />
          </aside>
        )}
        <div className="min-w-0 flex-1">
          <SplitPanel
            id="persist-1"
            label="left panel"
            orientation="horizontal"
            place="before"
            open={isLeftShown}
            onOpenChange={(open) => (open ? showLeftPanel() : closeLeftPanel())}
            defaultSize={20}
            minSize={200}
            mainMinSize={isNarrow ? '40%' : '24rem'}
            panel={
              <aside id="left-sidebar" aria-label="Left panel" className="flex h-full flex-col bg-panel">
                {tabsAtSide ? (
                  <SidebarPanelHeader side="left" />
                ) : (
                  <div className="h-8 border-b border-border">
                    <SidebarTabBar side="left" />
                  </div>
                )}
                <div className="min-h-0 flex-1">
                  <SidebarViews side="left" />
                </div>
              </aside>
            }
          >
            <WorkArea />
          </SplitPanel>
        </div>
      </div>
      <StatusBar
        isLeftCollapsed={!isLeftShown}
        isBottomCollapsed={!isTerminalShown}
        isRightCollapsed={!isResponseShown}
        toggleLeft={toggleLeftPanel}
        toggleBottom={() => void toggleTerminal()}
        toggleRight={toggleResponsePanel}
      />
      <AboutDialog version={version} />
      <UnsavedChangesPrompt />
      <PanelsFollowTabs />
    </div>
  );
}
