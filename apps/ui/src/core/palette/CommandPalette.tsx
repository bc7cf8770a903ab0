/*
 * Picks the palette's view by the mode in the store: the command list, the file search or, for the
 * modes that are left, the dialog that creates something, with the mode as its kind.
 */
import type { ReactNode } from 'react';
import { useActiveProject } from '../project/useAppState';
import { CommandList } from './CommandList';
import { CreateDialog } from './CreateDialog';
import { QuickOpen } from './QuickOpen';
import { usePaletteStore } from './usePaletteStore';

export default function CommandPalette(): ReactNode {
  const mode = usePaletteStore((store) => store.mode);
  const project = useActiveProject();
  if (mode === 'commands') return <CommandList />;
  // By project, so that no row of the one before stays.
  if (mode === 'files') return <QuickOpen key={project} project={project} />;
  return <CreateDialog kind={mode} project={project} />;
}
