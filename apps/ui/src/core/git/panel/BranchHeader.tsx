import type { GitStatusSummary } from '@pelmor/contract';
import {
  Archive,
  ArrowDown,
  CloudDownload,
  Ellipsis,
  GitBranch,
  type LucideIcon,
  RefreshCw,
  Undo2,
} from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { toast } from 'sonner';
import { Button, IconButton } from '../../elements/Button';
import { menuClasses } from '../../elements/menuClasses';
import { Tip } from '../../elements/Tip';
import { counted } from '../../helpers/counted';
import { attemptGit } from '../data/friendlyGitError';
import { useUncommit } from '../data/mutations';
import { useGitLog, useSelectedGitRepo } from '../data/queries';
import { Spinner } from '../elements/Spinner';
import { COMMIT_PAGE_SIZE } from '../history/CommitHistory';
import { StashDialog } from './StashDialog';
import { giveBackMessage } from './useCommitMessage';
import type { RemoteActions } from './useRemoteActions';

function Entry({
  icon: Icon,
  children,
  ...properties
}: DropdownMenu.DropdownMenuItemProps & { icon: LucideIcon }): ReactNode {
  return (
    <DropdownMenu.Item className={menuClasses.row} {...properties}>
      <Icon size={14} className="text-text-muted" />
      {children}
    </DropdownMenu.Item>
  );
}

function ActionsMenu({ remote }: { remote: RemoteActions }): ReactNode {
  const [showsStashes, setShowsStashes] = useState(false);
  const uncommit = useUncommit();
  const repository = useSelectedGitRepo() ?? '';
  const last = useGitLog(COMMIT_PAGE_SIZE).data?.latest;
  const isBusy = remote.isRefreshing || remote.isFetching || remote.isPulling;
  const undo = (hash: string) =>
    attemptGit('Failed to undo commit', async () => {
      giveBackMessage(repository, await uncommit.mutateAsync(hash));
      toast.success('Last commit undone', { description: 'Changes moved back to staged area' });
    });
  const separator = <DropdownMenu.Separator className={menuClasses.separator} />;
  // Not disabled while busy: a server that never answers must not lock away stashing and undoing.
  return (
    <>
      <DropdownMenu.Root modal={false}>
        <DropdownMenu.Trigger asChild>
          <IconButton label="More actions" aria-busy={isBusy}>
            {isBusy ? <Spinner /> : <Ellipsis size={14} />}
          </IconButton>
        </DropdownMenu.Trigger>
        <DropdownMenu.Portal>
          <DropdownMenu.Content align="end" sideOffset={2} collisionPadding={8} className={menuClasses.panel}>
            <Entry icon={RefreshCw} disabled={remote.isRefreshing} onSelect={remote.refresh}>
              Refresh
            </Entry>
            <Entry icon={ArrowDown} disabled={remote.isPulling} onSelect={remote.pull}>
              {remote.isPulling ? 'Pulling…' : 'Pull'}
            </Entry>
            {separator}
            <Entry icon={Archive} onSelect={() => setShowsStashes(true)}>
              Stash…
            </Entry>
            {separator}
            <Entry
              icon={Undo2}
              disabled={uncommit.isPending || !last}
              onSelect={() => last && undo(last.hash)}
            >
              Undo Last Commit
            </Entry>
            {separator}
            <Entry icon={CloudDownload} disabled={remote.isFetching} onSelect={remote.fetch}>
              Fetch All
            </Entry>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu.Root>
      {showsStashes && <StashDialog onClose={() => setShowsStashes(false)} />}
    </>
  );
}

export function BranchHeader({
  status,
  remote,
}: {
  status: GitStatusSummary;
  remote: RemoteActions;
}): ReactNode {
  const { current, published, outgoing, behind } = status;
  return (
    <div className="flex h-9 shrink-0 items-center gap-1.5 px-2">
      <Tip label={remote.url ?? 'No remote configured'} side="bottom">
        <GitBranch size={14} className="shrink-0 text-text-muted" />
      </Tip>
      <span className="min-w-0 flex-1 truncate font-medium">{current ?? 'HEAD (detached)'}</span>
      {behind > 0 && (
        <Tip label={`Pull ${counted(behind, 'commit')} from remote`} side="bottom" align="end">
          <Button className="h-6 gap-1 px-2 text-sm" disabled={remote.isPulling} onClick={remote.pull}>
            {remote.isPulling ? <Spinner size={12} /> : <ArrowDown size={12} />}
            {remote.isPulling ? 'Pulling…' : `Pull ${behind}`}
          </Button>
        </Tip>
      )}
      {published && !outgoing && behind === 0 && (
        <span className="shrink-0 text-xs text-text-muted">Up to date</span>
      )}
      <ActionsMenu remote={remote} />
    </div>
  );
}
