import type { GitStatusSummary } from '@pelmor/contract';
import { ArrowUp, Check } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react';
import { toast } from 'sonner';
import { Button } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { counted } from '../../helpers/counted';
import { attemptGit } from '../data/friendlyGitError';
import { useCommit } from '../data/mutations';
import { Spinner } from '../elements/Spinner';
import { fieldClasses } from '../elements/TextField';
import { LinkRemote } from './LinkRemote';
import { useCommitMessage } from './useCommitMessage';
import type { RemoteActions } from './useRemoteActions';

export function CommitBox({
  status,
  remote,
}: {
  status: GitStatusSummary;
  remote: RemoteActions;
}): ReactNode {
  const { staged, conflicted, files, merging, published, tracking, outgoing, ahead } = status;
  const { message, setMessage, commitMessage } = useCommitMessage(status);
  const commit = useCommit();
  const field = useRef<HTMLTextAreaElement>(null);
  // Its address may be wrong: the form stays until the branch is published there.
  const [isNewRemote, setIsNewRemote] = useState(false);
  if (isNewRemote && published) setIsNewRemote(false);
  const hasRemote = Boolean(published || tracking || remote.url);
  const hasWork = files.length + conflicted.length > 0 || merging;
  const hasContent = staged.length > 0 || merging;

  function commitStaged(): void {
    if (!message.trim()) {
      toast.error('Commit message required', { description: 'Please enter a commit message' });
    } else if (!commit.isPending) {
      void attemptGit('Failed to commit', async () => {
        try {
          const count = await commitMessage(commit.mutateAsync);
          toast.success('Changes committed', { description: `Committed ${count} file(s)` });
        } catch (failure) {
          // Only the core knows: files that are just being staged aren't in the list yet.
          if ((failure as { code?: string }).code !== 'NOTHING_STAGED') throw failure;
          toast.error('No staged changes', { description: 'Stage files before committing' });
        }
      });
    }
  }

  function commitByKey(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || !event.ctrlKey) return;
    event.preventDefault();
    event.stopPropagation();
    if (hasWork) commitStaged();
  }

  // One button takes the other's place when it is done, and the focus would be lost with it.
  const fromField = (act: () => unknown) => () => {
    field.current?.focus();
    act();
  };
  const pushLabel = published ? `Push ${counted(ahead, 'commit')}` : 'Publish branch';
  const commitLabel =
    conflicted.length > 0 ? `Resolve conflicts (${conflicted.length})` : `Commit (${staged.length})`;
  return (
    <div className="flex shrink-0 flex-col gap-1.5 border-b border-border px-2 pb-2">
      <textarea
        ref={field}
        rows={3}
        aria-label="Commit message"
        data-source-control-start
        placeholder="Commit message (Ctrl+Enter to commit)"
        className={classes(fieldClasses, 'resize-none py-1.5')}
        value={message}
        onChange={({ target }) => setMessage(target.value)}
        onKeyDown={commitByKey}
      />
      {hasRemote && !hasWork && outgoing ? (
        <Button key="push" look="primary" disabled={remote.isPushing} onClick={fromField(remote.push)}>
          {remote.isPushing ? <Spinner /> : <ArrowUp size={14} />}
          {remote.isPushing ? 'Pushing…' : pushLabel}
        </Button>
      ) : (
        <Button
          key="commit"
          look="primary"
          className="px-1"
          disabled={commit.isPending || conflicted.length > 0 || !message.trim() || !hasContent}
          onClick={fromField(commitStaged)}
        >
          {commit.isPending ? <Spinner /> : <Check size={14} />}
          {commit.isPending ? 'Committing…' : commitLabel}
        </Button>
      )}
      {(!hasRemote || isNewRemote) && conflicted.length === 0 && (
        <LinkRemote remote={remote} onLink={() => setIsNewRemote(true)} />
      )}
    </div>
  );
}
