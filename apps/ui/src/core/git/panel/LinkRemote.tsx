import { Link } from 'lucide-react';
import { type FormEvent, type ReactNode, useState } from 'react';
import { toast } from 'sonner';
import { Button } from '../../elements/Button';
import { rememberPlace } from '../../focus/rememberPlace';
import { boundBridge } from '../../project/boundBridge';
import { EXAMPLE_URL, URL_PLACEHOLDER } from '../clone/cloneFields';
import { attemptGit } from '../data/friendlyGitError';
import { useSetRemoteUrl } from '../data/mutations';
import { Spinner } from '../elements/Spinner';
import { TextField } from '../elements/TextField';
import { focusSourceControl } from '../showSourceControl';
import type { RemoteActions } from './useRemoteActions';

export function LinkRemote({ remote, onLink }: { remote: RemoteActions; onLink: () => void }): ReactNode {
  const [isOpen, setIsOpen] = useState(false);
  const [text, setText] = useState('');
  const linking = useSetRemoteUrl();
  const url = text.trim();
  const isBusy = linking.isPending || remote.isPushing;

  function close(): void {
    setIsOpen(false);
    focusSourceControl(rememberPlace());
  }

  function linkRemoteAndPublish(event: FormEvent): void {
    event.preventDefault();
    if (!/^(https?:\/\/|ssh:\/\/|git@)\S+$/.test(url)) {
      toast.error("That doesn't look like a repository URL", {
        description: `Use the HTTPS or SSH URL of the repo, like ${EXAMPLE_URL}`,
      });
      return;
    }
    onLink();
    const core = boundBridge();
    void attemptGit("Couldn't link the repository", async () => {
      await linking.mutateAsync(url, core);
      await remote.pushWith(core);
    });
  }

  if (!isOpen) {
    return (
      <Button className="h-auto! min-h-7 px-1 text-sm whitespace-normal!" onClick={() => setIsOpen(true)}>
        <Link size={13} className="shrink-0" />
        Link a remote repository
      </Button>
    );
  }
  return (
    <form
      className="flex flex-col gap-1.5"
      onSubmit={linkRemoteAndPublish}
      onKeyDown={({ key }) => key === 'Escape' && close()}
    >
      <p className="text-xs text-text-muted">
        Create an empty repository on GitHub, GitLab or similar, then paste its URL. It's linked as{' '}
        <span className="font-mono">origin</span> and your branch is published to it.
      </p>
      <TextField
        autoFocus
        aria-label="Repository URL"
        placeholder={URL_PLACEHOLDER}
        value={text}
        onChange={setText}
      />
      <div className="flex flex-wrap gap-1.5">
        <Button className="flex-auto px-1.5" onClick={close}>
          Cancel
        </Button>
        <Button type="submit" look="primary" className="flex-auto px-1.5" disabled={isBusy || !url}>
          {isBusy && <Spinner />}
          Link and publish
        </Button>
      </div>
    </form>
  );
}
