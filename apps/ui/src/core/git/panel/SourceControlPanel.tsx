import type { GitStatusSummary } from '@pelmor/contract';
import { type ReactNode, useState } from 'react';
import { cacheKeys } from '../../cache/cacheKeys';
import { refresh } from '../../cache/refresh';
import { Button } from '../../elements/Button';
import { useActiveProject } from '../../project/useAppState';
import { ClonedRepositoryDialog } from '../clone/ClonedRepositoryDialog';
import { NoRepository } from '../clone/NoRepository';
import { friendlyGitError } from '../data/friendlyGitError';
import { useAutoFetch } from '../data/mutations';
import { useGitLog, useGitRepos, useGitStatus, useIsGitRepo, useSelectedGitRepo } from '../data/queries';
import { Spinner } from '../elements/Spinner';
import { COMMIT_PAGE_SIZE } from '../history/CommitHistory';
import { BranchHeader } from './BranchHeader';
import { ChangeLists } from './ChangeLists';
import { CommitBox } from './CommitBox';
import { CommitHistorySection } from './CommitHistorySection';
import { useRemoteActions } from './useRemoteActions';

function RepositoryView({ status }: { status: GitStatusSummary }): ReactNode {
  const remote = useRemoteActions(status);
  return (
    <div className="flex h-full flex-col">
      <BranchHeader status={status} remote={remote} />
      <CommitBox status={status} remote={remote} />
      <ChangeLists status={status} />
      <CommitHistorySection remote={remote} />
    </div>
  );
}

function StatusFailure({ error }: { error: Error }): ReactNode {
  const retry = () => refresh(cacheKeys.gitRepos(), cacheKeys.gitIsRepo(), cacheKeys.gitStatus());
  return (
    <div role="alert" className="flex flex-col items-center gap-2 p-4 text-center">
      <p className="font-medium">Couldn't read the repository</p>
      <p className="text-sm wrap-anywhere text-error select-text">{friendlyGitError(error)}</p>
      <Button onClick={retry}>Try again</Button>
    </div>
  );
}

function Loading(): ReactNode {
  // Read beside the status, so that the history doesn't begin to load only after it.
  useGitLog(COMMIT_PAGE_SIZE);
  return (
    <div role="status" aria-label="Loading" className="flex animate-late-in justify-center p-6 text-accent">
      <Spinner size={20} />
    </div>
  );
}

function PanelContent({ onCloned }: { onCloned: (path: string) => void }): ReactNode {
  const project = useActiveProject();
  const repository = useSelectedGitRepo();
  const repos = useGitRepos();
  const gate = useIsGitRepo();
  const { data: status, error: statusError, isLoading } = useGitStatus();
  const error = statusError ?? repos.error ?? gate.error;
  if (error) return <StatusFailure error={error} />;
  if (gate.data && status) return <RepositoryView key={repository} status={status} />;
  if (project && (gate.isPending || isLoading)) return <Loading />;
  return <NoRepository onCloned={onCloned} />;
}

export function SourceControlPanel(): ReactNode {
  // Held here: the clone turns the screen that asked for it into the repository's view.
  const [clonedPath, setClonedPath] = useState<string | null>(null);
  useAutoFetch();
  return (
    <>
      <PanelContent onCloned={setClonedPath} />
      {clonedPath && <ClonedRepositoryDialog path={clonedPath} onClose={() => setClonedPath(null)} />}
    </>
  );
}
