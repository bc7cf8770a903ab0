/*
 * Asks for a repository address and a way of signing in, clones, and hands the result on. The
 * inputs edit one CloneFields object through change; on submit cloneProblemOf may stop it with a
 * toast, otherwise cloneRequestOf turns the fields into the request. While the clone is pending
 * the inputs and Cancel are locked and CloneProgress listens for progress events. A success closes
 * the form first and then opens the project or calls onCloned; a failed clone keeps the form with
 * what was typed.
 */
import type { GitCloneResult } from '@pelmor/contract';
import { Eye, EyeOff, FolderOpen, KeyRound } from 'lucide-react';
import { type ReactNode, type SubmitEvent, useState } from 'react';
import { toast } from 'sonner';
import { bridge } from '../../bridge';
import { Button } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { useCoreEvent } from '../../events/useCoreEvent';
import { openProject } from '../../project/useProjects';
import { attemptGit, friendlyCloneError } from '../data/friendlyGitError';
import { useCloneRepository } from '../data/mutations';
import { ScmIconButton } from '../elements/ScmIconButton';
import { DisclosureChevron } from '../elements/Section';
import { Spinner } from '../elements/Spinner';
import { TextField } from '../elements/TextField';
import {
  type CloneFields,
  cloneProblemOf,
  cloneRequestOf,
  EMPTY_CLONE_FIELDS,
  modeForUrl,
  URL_PLACEHOLDER,
} from './cloneFields';

/**
 * The order is that of the buttons. The const assertion keeps the modes as literal types, which
 * change({ mode }) needs.
 */
const MODES = [
  ['auto', 'Auto'],
  ['token', 'Access Token'],
  ['ssh', 'SSH Key'],
] as const;

/**
 * The name goes into the label of the eye button, such as Show token, while the other props pass
 * straight to TextField. The text is hidden again after each mount, because isShown is local.
 */
function SecretField({
  name,
  ...field
}: {
  name: string;
  placeholder: string;
  value: string;
  onChange: (text: string) => void;
}): ReactNode {
  const [isShown, setIsShown] = useState(false);
  return (
    <div className="flex items-center gap-1">
      <TextField type={isShown ? 'text' : 'password'} {...field} />
      <ScmIconButton label={`${isShown ? 'Hide' : 'Show'} ${name}`} onClick={() => setIsShown(!isShown)}>
        {isShown ? <EyeOff size={14} /> : <Eye size={14} />}
      </ScmIconButton>
    </div>
  );
}

function SshFields({
  fields,
  change,
}: {
  fields: CloneFields;
  change: (changed: Partial<CloneFields>) => void;
}): ReactNode {
  // Opens the section at once when a path was entered before: switching to another mode unmounts
  // these fields, while their values live on in CloneForm.
  const [showsKey, setShowsKey] = useState(fields.keyPath !== '');
  const browse = async () => {
    const [keyPath] = await bridge.dialog.openFile({
      title: 'Select SSH Private Key',
      properties: ['openFile'],
      filters: [{ name: 'All Files', extensions: ['*'] }],
    });
    // Without a chosen file keyPath is undefined, and the path entered so far stays.
    if (keyPath) change({ keyPath });
  };
  return (
    <>
      <p className="text-xs text-text-muted">
        Uses your SSH agent. Make sure your key is loaded:{' '}
        <span className="font-mono select-text">ssh-add ~/.ssh/id_rsa</span>
      </p>
      <button
        type="button"
        aria-expanded={showsKey}
        className="flex items-center gap-1 text-sm text-text-muted hover:text-text"
        onClick={() => setShowsKey(!showsKey)}
      >
        <DisclosureChevron open={showsKey} />
        Use a specific key file
      </button>
      {showsKey && (
        <>
          <div className="flex items-center gap-1">
            <TextField
              aria-label="Key file"
              placeholder="~/.ssh/id_rsa"
              value={fields.keyPath}
              onChange={(keyPath) => change({ keyPath })}
            />
            <ScmIconButton label="Browse for SSH key" onClick={browse}>
              <FolderOpen size={14} />
            </ScmIconButton>
          </div>
          <SecretField
            name="passphrase"
            placeholder="Key passphrase (optional)"
            value={fields.passphrase}
            onChange={(passphrase) => change({ passphrase })}
          />
        </>
      )}
    </>
  );
}

/**
 * Mounted just while a clone is pending, so each clone starts without a report. Until the first
 * event the bar sweeps at a width of 33% and has no aria-valuenow, which marks the progress as
 * unknown. After that a progress of 40 sets the width, the value and the text alike.
 */
function CloneProgress(): ReactNode {
  const [report, setReport] = useState<{ stage: string; progress: number } | null>(null);
  useCoreEvent('git:clone:progress', setReport);
  return (
    <div>
      <div
        role="progressbar"
        aria-label="Cloning"
        aria-valuenow={report?.progress}
        className="h-1 overflow-hidden rounded bg-active"
      >
        <div
          className={classes('h-full bg-accent', !report && 'animate-sweep')}
          style={{ width: `${report?.progress ?? 33}%` }}
        />
      </div>
      <p className="mt-1 text-xs text-text-muted">
        {report ? `${report.stage} — ${report.progress}%` : 'Connecting…'}
      </p>
    </div>
  );
}

/**
 * An empty repository takes precedence, so at most one warning appears even when both fields are
 * set.
 */
function warnAbout({ emptyRepo, lfsWarning }: GitCloneResult): void {
  if (emptyRepo) {
    toast.warning('Repository is empty', {
      description: 'The repo was cloned successfully but has no commits yet.',
    });
  } else if (lfsWarning) {
    toast.warning('Cloned without LFS files', {
      description: 'git-lfs is not installed. Run `git lfs install` then `git lfs pull` inside the repo.',
    });
  }
}

export function CloneForm({
  onClose,
  onCloned,
}: {
  onClose: () => void;
  onCloned: (path: string) => void;
}): ReactNode {
  const [fields, setFields] = useState(EMPTY_CLONE_FIELDS);
  // Merges into the latest state rather than the rendered one, so a change that arrives late, such
  // as from the awaited file dialog, does not undo what was typed meanwhile.
  const change = (changed: Partial<CloneFields>) => setFields((before) => ({ ...before, ...changed }));
  const { mutateAsync: clone, isPending } = useCloneRepository();

  async function cloneRepository(event: SubmitEvent): Promise<void> {
    // Without this the browser would submit the form itself and load a new page.
    event.preventDefault();
    const problem = cloneProblemOf(fields);
    if (problem) return void toast.error(problem.title, { description: problem.description });
    // The fields are disabled meanwhile, and would drop the focus.
    event.nativeEvent.submitter?.focus();
    try {
      const result = await clone(cloneRequestOf(fields));
      onClose();
      // Opening the project below is not awaited and reports its own failure through attemptGit,
      // so that failure can't end up as "Clone failed".
      warnAbout(result);
      if (result.isNewProject)
        void attemptGit("Couldn't open the project", () => openProject(result.clonedPath));
      else onCloned(result.clonedPath);
    } catch (error) {
      // A rejected clone skips onClose, so the form is still there and a field can be corrected
      // for another try.
      toast.error('Clone failed', { description: friendlyCloneError(error), duration: 8000 });
    }
  }

  // Typing an address sets url and mode in one change: with Auto chosen, git@ turns the mode to
  // ssh and brings up the SSH fields. Secrets of a mode that was left stay in the state and are
  // there again on return, but cloneRequestOf keeps them out of the request.
  return (
    <form className="flex flex-col gap-2 p-3" onSubmit={cloneRepository}>
      <fieldset disabled={isPending} className="flex min-w-0 flex-col gap-2">
        <h2 className="font-medium">Clone a repository</h2>
        <TextField
          autoFocus
          aria-label="Repository URL"
          placeholder={URL_PLACEHOLDER}
          value={fields.url}
          onChange={(url) => change({ url, mode: modeForUrl(url, fields.mode) })}
        />
        <div className="flex flex-wrap rounded border border-border p-0.5 text-sm">
          {MODES.map(([mode, label]) => (
            <button
              key={mode}
              type="button"
              aria-pressed={mode === fields.mode}
              className="flex h-6 flex-auto items-center justify-center gap-1 rounded-sm px-1 text-text-muted hover:text-text aria-pressed:bg-active aria-pressed:text-text"
              onClick={() => change({ mode })}
            >
              {mode === 'ssh' && <KeyRound size={12} />}
              {label}
            </button>
          ))}
        </div>
        {fields.mode === 'token' && (
          <SecretField
            name="token"
            placeholder="Access token"
            value={fields.token}
            onChange={(token) => change({ token })}
          />
        )}
        {fields.mode === 'ssh' && <SshFields fields={fields} change={change} />}
      </fieldset>
      <Button type="submit" look="primary" disabled={isPending || !fields.url.trim()}>
        {isPending && <Spinner />}
        {isPending ? 'Cloning…' : 'Clone'}
      </Button>
      {isPending && <CloneProgress />}
      <Button disabled={isPending} onClick={onClose}>
        Cancel
      </Button>
    </form>
  );
}
