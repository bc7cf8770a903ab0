/*
 * Puts a button with the active project's name into the title bar and registers a command for the
 * recent projects picker. Both work on the same late overlay, so the command can close what the
 * button opened. The picker's module is imported dynamically and handed to the feature's idle hook
 * for preloading.
 */
import { FolderOpen } from 'lucide-react';
import type { ReactNode } from 'react';
import { lateOverlay } from '../elements/lateOverlay';
import type { Feature } from '../feature/Feature';
import { fileName } from '../helpers/paths';
import { TitleBarButton } from '../layout/TitleBarButton';
import { useActiveProject } from '../project/useAppState';
import { useProjects } from '../project/useProjects';

const picker = lateOverlay(() => import('./RecentProjectsPicker'));
const LABEL = 'Open recent project';

function ProjectButton(): ReactNode {
  const project = useActiveProject();
  // Kept in the cache, so that the picker opens with its rows.
  useProjects();
  return (
    <TitleBarButton
      tip={LABEL}
      shortcut="ToggleRecentProjectsSelector"
      icon={<FolderOpen size={14} />}
      isDimmed={!project}
      // It gives way first: the environment says where requests go.
      className="shrink-5"
      onClick={picker.open}
    >
      {project ? fileName(project) : LABEL}
    </TitleBarButton>
  );
}

/**
 * With satisfies the object is checked against Feature and still keeps its own narrower type.
 */
export const projectPickerFeature = {
  items: [{ slot: 'titleBarLeft', View: ProjectButton }],
  commands: [
    {
      name: 'toggleRecentProjects',
      label: LABEL,
      shortcut: 'ToggleRecentProjectsSelector',
      keyWorksIn: ['editor', 'terminal'],
      action: picker.toggle,
    },
  ],
  whenIdle: picker.preload,
} satisfies Feature;
