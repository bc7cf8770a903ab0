import { CircleHelp, Eye, File, type LucideIcon } from 'lucide-react';
import { bridge } from '../bridge';

/** These entries take the way of the application's own menu, and come back through `answerMenu`. */
export const throughCore: Record<string, () => unknown> = {
  save: () => bridge.menuSave(),
  toggleExplorer: () => bridge.menuToggleExplorer(),
  toggleTerminal: () => bridge.menuToggleTerminal(),
};

/** The window menu: names of commands, "-" for a line between them. A name that no feature hands in is left out. */
export const menus: { label: string; icon: LucideIcon; items: string[] }[] = [
  {
    label: 'File',
    icon: File,
    items: [
      'newFile',
      '-',
      'openFolder',
      '-',
      'save',
      '-',
      'closeProject',
      'closeAndForgetWindow',
      '-',
      'openSettings',
      '-',
      'exit',
    ],
  },
  {
    label: 'View',
    icon: Eye,
    items: [
      'toggleExplorer',
      'toggleTerminal',
      '-',
      'reload',
      'forceReload',
      '-',
      'actualSize',
      'zoomIn',
      'zoomOut',
      '-',
      'toggleFullScreen',
      '-',
      'toggleDeveloperTools',
    ],
  },
  {
    label: 'Help',
    icon: CircleHelp,
    items: [
      'showStart',
      'showGettingStarted',
      'showTips',
      'showChangelog',
      '-',
      'documentation',
      'reportIssue',
      '-',
      'visitWebsite',
      '-',
      'checkForUpdates',
      '-',
      'about',
    ],
  },
];
