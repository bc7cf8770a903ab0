/*
 * Offers to initialize a repository or to clone one, and swaps itself for the clone form when that
 * is asked for. The choice lives in useCloneFormStore rather than in local state, so it outlasts a
 * remount and other code can set it. Closing the form and a successful initialize both move the
 * focus with focusSourceControl, which gets a place from rememberPlace.
 */
import { GitBranch } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../../elements/Button';
import { rememberPlace } from '../../focus/rememberPlace';
import { attemptGit } from '../data/friendlyGitError';
import { useInitializeRepo } from '../data/mutations';
import { focusSourceControl } from '../showSourceControl';
import { CloneForm } from './CloneForm';
import { useCloneFormStore } from './useCloneFormStore';

export function NoRepository({ onCloned }: { onCloned: (path: string) => void }): ReactNode {
  const { isOpen: showsForm } = useCloneFormStore();
  const { mutateAsync: initialize, isPending } = useInitializeRepo();
  // Serves Cancel and a successful clone alike, since CloneForm calls onClose for both.
  const closeForm = () => {
    useCloneFormStore.setState({ isOpen: false });
    focusSourceControl(rememberPlace());
  };
  if (showsForm) return <CloneForm onClose={closeForm} onCloned={onCloned} />;
  return (
    <div className="flex flex-col gap-2 px-4 py-8 text-center">
      <GitBranch size={28} strokeWidth={1.5} className="mx-auto text-text-muted" />
      <p className="font-medium">No repository found</p>
      <p className="mb-2 text-sm text-text-muted">
        Initialize a new repo or clone an existing one to get started.
      </p>
      <Button
        look="primary"
        data-source-control-start
        disabled={isPending}
        onClick={() => {
          // Taken before the wait, because the button is disabled during it and the focus may be
          // elsewhere afterwards. A failed initialize skips focusSourceControl and leaves a toast.
          const place = rememberPlace();
          void attemptGit("Couldn't initialize the repository", async () => {
            await initialize();
            focusSourceControl(place);
          });
        }}
      >
        Initialize Repository
      </Button>
      <p className="flex items-center gap-2 text-xs text-text-muted before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border">
        or
      </p>
      <Button onClick={() => useCloneFormStore.setState({ isOpen: true })}>Clone Repository</Button>
    </div>
  );
}
