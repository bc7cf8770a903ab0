import type { PanelTab, PanelTabType, TabContent } from '@pelmor/contract';
import {
  Blocks,
  BookOpen,
  File,
  FolderCog,
  GitCompare,
  GitMerge,
  Layers,
  type LucideIcon,
  PanelsTopLeft,
  ScrollText,
  Settings,
  SquareTerminal,
} from 'lucide-react';
import type { ComponentType } from 'react';
import { NotAvailable } from '../elements/NotAvailable';
import { documentDrafts } from '../file-system/saveDocumentTab';
import { CustomTab } from './CustomTab';
import type { TabDrafts } from './tabDrafts';

export interface TabScreenProps {
  panelId: string;
  tab: PanelTab;
  content: TabContent;
}

interface TabTypeDescription {
  /** Of a tab that exists once, and of what isn't built yet. */
  title: string;
  icon: LucideIcon;
  /** Load it with `lazy`. Documents have none: `DocumentsLayer` keeps their editors. */
  screen?: ComponentType<TabScreenProps>;
  /** The editors of open documents stay mounted below this screen, with all their state. */
  keepsDocuments?: boolean;
  /** The other types show something that there is only once, such as the settings. */
  canBeDuplicated?: boolean;
  /** For a type in which something can be typed and lost. */
  drafts?: TabDrafts;
}

const later = (name: string) => () => <NotAvailable name={name} />;

/** Every type of tab, once: the tab bars, the panels and the questions about unsaved work read it. */
export const tabTypes: Record<PanelTabType, TabTypeDescription> = {
  document: { title: 'Document', icon: File, canBeDuplicated: true, drafts: documentDrafts },
  welcome: { title: 'Start', icon: BookOpen, screen: later('Start'), keepsDocuments: true },
  settings: { title: 'Settings', icon: Settings, screen: later('Settings'), keepsDocuments: true },
  projectSetup: {
    title: 'Project Setup',
    icon: FolderCog,
    screen: later('Project Setup'),
    keepsDocuments: true,
  },
  changelog: { title: 'Changelog', icon: ScrollText, screen: later('Changelog'), keepsDocuments: true },
  logs: { title: 'System Logs', icon: SquareTerminal, screen: later('System Logs'), keepsDocuments: true },
  terminal: { title: 'Terminal', icon: SquareTerminal, canBeDuplicated: true, screen: later('Terminal') },
  environmentEditor: { title: 'Environments', icon: Layers, screen: later('Environments') },
  extensionDetails: { title: 'Extension', icon: Blocks, screen: later('Extension details') },
  diff: { title: 'Changes', icon: GitCompare, screen: later('Changes') },
  conflict: { title: 'Conflict', icon: GitMerge, screen: later('Conflict') },
  custom: { title: 'Plugin', icon: PanelsTopLeft, canBeDuplicated: true, screen: CustomTab },
};
