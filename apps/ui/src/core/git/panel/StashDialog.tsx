import { shorten } from '@pelmor/engine';
import { type FormEvent, type ReactNode, useState } from 'react';
import { toast } from 'sonner';
import { Button } from '../../elements/Button';
import { Dialog, DialogContent, DialogTitle } from '../../elements/Dialog';
import { attemptGit } from '../data/friendlyGitError';
import { useStash, useStashPop } from '../data/mutations';
import { useStashList } from '../data/queries';
import { Spinner } from '../elements/Spinner';
import { TextField } from '../elements/TextField';

export function StashDialog({ onClose }: { onClose: () => void }): ReactNode {
  const [name, setName] = useState('');
  const { data: stashes } = useStashList();
  const stashing = useStash();
  const popping = useStashPop();

  const stash = (event: FormEvent) => {
    event.preventDefault();
    void attemptGit('Stash failed', async () => {
      await stashing.mutateAsync(name.trim() || undefined);
      setName('');
      toast.success('Changes stashed');
    });
  };
  const pop = (hash: string) =>
    attemptGit('Pop failed', async () => {
      await popping.mutateAsync(hash);
      toast.success('Stash applied');
    });

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent aria-describedby={undefined} className="max-w-md grid-cols-1">
        <DialogTitle>Stash Changes</DialogTitle>
        <form className="flex gap-2" onSubmit={stash}>
          <TextField placeholder="Stash name (optional)" value={name} onChange={setName} />
          <Button type="submit" look="primary" disabled={stashing.isPending}>
            {stashing.isPending && <Spinner />}
            Stash
          </Button>
        </form>
        {stashes?.length === 0 && <p className="text-center text-text-muted">No stashes</p>}
        <ul className="max-h-64 divide-y divide-border overflow-y-auto empty:hidden">
          {stashes?.map(({ hash, message, date }) => (
            <li key={hash} className="flex items-center gap-3 py-1.5">
              <div className="min-w-0 flex-1">
                <p className="truncate" title={message}>
                  {shorten(message)}
                </p>
                <p className="text-xs text-text-muted">{date}</p>
              </div>
              <Button disabled={popping.isPending} onClick={() => pop(hash)}>
                Pop
              </Button>
            </li>
          ))}
        </ul>
      </DialogContent>
    </Dialog>
  );
}
