import { useEffect } from 'react';
import { fileName } from '../helpers/paths';
import { useActiveProject } from '../project/useAppState';

/** By its project, the system's task list tells one window from the others. */
export function useWindowTitle(): void {
  const project = useActiveProject();
  useEffect(() => {
    document.title = project ? `${fileName(project)} — Pelmor` : 'Pelmor';
  }, [project]);
}
