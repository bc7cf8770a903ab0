/*
 * Shows whether the open project is locked and switches that on a click. The lock state, the
 * switch and its busy flag all come from useProjectLock, so nothing is kept here.
 */
import { Lock, LockOpen } from 'lucide-react';
import type { ReactNode } from 'react';
import { showFailure } from '../elements/showFailure';
import { StatusButton } from '../layout/StatusButton';
import { useProjectLock } from '../project/useProjectLock';

export function ProjectLockToggle(): ReactNode {
  const { projectRoot, locked, toggle, isToggling } = useProjectLock();
  // There is nothing to lock without a project. The failure text below is built at the click, from
  // the state before the switch: a locked project gives "Couldn't unlock the project".
  if (!projectRoot) return null;
  return (
    <StatusButton
      tip={
        locked
          ? 'Project is locked — saves are blocked. Click to unlock.'
          : 'Click to lock this project and prevent writes to .pelm files.'
      }
      icon={locked ? <Lock size={13} /> : <LockOpen size={13} />}
      label={locked ? 'Locked' : 'Unlocked'}
      className={locked ? 'text-accent' : undefined}
      isBusy={isToggling}
      onClick={() => toggle().catch(showFailure(`Couldn't ${locked ? 'unlock' : 'lock'} the project`))}
    />
  );
}
