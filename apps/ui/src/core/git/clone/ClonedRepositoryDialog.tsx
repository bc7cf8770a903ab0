/*
 * Asks whether a repository cloned into the current folder should become the active project;
 * declining just calls onClose.
 */
import type { ReactNode } from 'react';
import { ConfirmDialog } from '../../elements/ConfirmDialog';
import { fileName } from '../../helpers/paths';
import { switchActiveProject } from '../../project/useProjects';
import { attemptGit } from '../data/friendlyGitError';

export function ClonedRepositoryDialog({ path, onClose }: { path: string; onClose: () => void }): ReactNode {
  return (
    <ConfirmDialog
      title="Repository cloned"
      message={
        <>
          <strong className="font-medium text-text">{fileName(path)}</strong> was cloned into the current
          folder. Would you like to open it as the active project?
        </>
      }
      cancelLabel="Stay here"
      confirmLabel="Open Project"
      onCancel={onClose}
      onConfirm={() => {
        // The dialog goes away before the switch starts and does not wait for it, so a failure
        // shows up as a toast from attemptGit.
        onClose();
        void attemptGit("Couldn't open the project", () => switchActiveProject(path));
      }}
    />
  );
}
