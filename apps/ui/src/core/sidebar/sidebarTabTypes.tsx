import type { SidebarId, SidebarTabType } from '@pelmor/contract';
import { Blocks, Files, GitBranch, History, type LucideIcon, MessageSquareReply } from 'lucide-react';
import type { ComponentType, ReactNode } from 'react';
import { NotAvailable } from '../elements/NotAvailable';
import { FileExplorer } from '../explorer/FileExplorer';

/** Takes the place of the first left tab's view while find in files is open. */
export const SearchView = (): ReactNode => <NotAvailable name="Find in Files" />;

type BuiltInType = Exclude<SidebarTabType, 'custom'>;

interface SidebarTabDescription {
  title: string;
  icon: LucideIcon;
  side: SidebarId;
  /** Stays mounted while another tab of its side is shown. */
  view: ComponentType;
}

/** Every built-in tab of the sidebars; the bars and the views read it. */
export const sidebarTabTypes: Record<BuiltInType, SidebarTabDescription> = {
  fileExplorer: {
    title: 'File Explorer',
    icon: Files,
    side: 'left',
    view: FileExplorer,
  },
  gitSourceControl: {
    title: 'Source Control',
    icon: GitBranch,
    side: 'left',
    view: () => <NotAvailable name="Source Control" />,
  },
  extensionBrowser: {
    title: 'Extensions',
    icon: Blocks,
    side: 'left',
    view: () => <NotAvailable name="Extensions" />,
  },
  globalHistory: {
    title: 'Global History',
    icon: History,
    side: 'left',
    view: () => <NotAvailable name="Global History" />,
  },
  responsePanel: {
    title: 'Response Panel',
    icon: MessageSquareReply,
    side: 'right',
    view: () => <NotAvailable name="Response Panel" />,
  },
  history: {
    title: 'History',
    icon: History,
    side: 'right',
    view: () => <NotAvailable name="History" />,
  },
};
