import { create } from 'zustand';
import { readStored, writeStored } from '../storage';

/** A panel as plugins and other screens hold it. */
export interface PanelHandle {
  isCollapsed: () => boolean;
  expand: () => void;
  collapse: () => void;
}

const LEFT_PANEL_COLLAPSED_KEY = 'pelmor:left-panel-collapsed';

interface PanelStore {
  leftPanelOpen: boolean;
  openLeftPanel: () => void;
  closeLeftPanel: () => void;
  leftPanelRef: PanelHandle;
  rightPanelOpen: boolean;
  openRightPanel: () => void;
  closeRightPanel: () => void;
  rightPanelRef: PanelHandle;
  bottomPanelOpen: boolean;
  openBottomPanel: () => void;
  closeBottomPanel: () => void;
  bottomPanelRef: PanelHandle;
  /** What the bottom panel shows while the response panel sits there. */
  bottomActiveView: 'sidebar' | 'terminal';
  setBottomActiveView: (view: 'sidebar' | 'terminal') => void;
  /** Such a bottom panel stays open when the response panel moves away. */
  bottomOpenedByTerminal: boolean;
  setBottomOpenedByTerminal: (opened: boolean) => void;
}

/** Which panels are open. The layout follows this store; a panel that is dragged shut changes it. */
export const usePanelStore = create<PanelStore>()((set, get) => {
  const handleOf = (flag: 'leftPanelOpen' | 'rightPanelOpen' | 'bottomPanelOpen'): PanelHandle => ({
    isCollapsed: () => !get()[flag],
    expand: () => set({ [flag]: true }),
    collapse: () => set({ [flag]: false }),
  });
  return {
    leftPanelOpen: readStored(LEFT_PANEL_COLLAPSED_KEY) !== 'true',
    openLeftPanel: () => set({ leftPanelOpen: true }),
    closeLeftPanel: () => set({ leftPanelOpen: false }),
    leftPanelRef: handleOf('leftPanelOpen'),
    rightPanelOpen: false,
    openRightPanel: () => set({ rightPanelOpen: true }),
    closeRightPanel: () => set({ rightPanelOpen: false }),
    rightPanelRef: handleOf('rightPanelOpen'),
    bottomPanelOpen: false,
    openBottomPanel: () => set({ bottomPanelOpen: true }),
    closeBottomPanel: () => set({ bottomPanelOpen: false }),
    bottomPanelRef: handleOf('bottomPanelOpen'),
    bottomActiveView: 'sidebar',
    setBottomActiveView: (bottomActiveView) => set({ bottomActiveView }),
    bottomOpenedByTerminal: false,
    setBottomOpenedByTerminal: (bottomOpenedByTerminal) => set({ bottomOpenedByTerminal }),
  };
});

usePanelStore.subscribe(({ leftPanelOpen }, previous) => {
  if (leftPanelOpen !== previous.leftPanelOpen) writeStored(LEFT_PANEL_COLLAPSED_KEY, String(!leftPanelOpen));
});
