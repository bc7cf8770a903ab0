import type { GitRepoList } from '@pelmor/contract';
import { Check, ChevronsUpDown, FolderGit2, GitBranch, RefreshCw } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { closeOverlay, lateOverlay } from '../../elements/lateOverlay';
import { Picker, PickerRow } from '../../elements/Picker';
import { attemptGit } from '../data/friendlyGitError';
import { useRescanGitRepos, useSelectRepo } from '../data/mutations';
import { useGitRepos } from '../data/queries';
import { Spinner } from '../elements/Spinner';

const NONE_CHOSEN = 'Choose a repository';

function RepositorySwitcherDialog({ onSelect }: { onSelect: (path: string) => void }): ReactNode {
  const { data } = useGitRepos();
  const { repos, selected } = data ?? { repos: [], selected: null };
  const [text, setText] = useState('');
  const { mutateAsync: rescan, isPending } = useRescanGitRepos();
  const sought = text.trim().toLowerCase();
  const shown = repos.filter(({ name, relativePath, branch }) =>
    [name, relativePath, branch].some((field) => field?.toLowerCase().includes(sought)),
  );
  return (
    <Picker
      label="Switch repository"
      icon={<FolderGit2 size={14} className="shrink-0" />}
      title="Switch Repository"
      header={
        <>
          <span className="truncate text-xs">{repos.length} in this project</span>
          <Button
            title="Rescan the project for repositories"
            className="h-6 px-2 text-sm"
            disabled={isPending}
            onClick={() => attemptGit('Rescan failed', () => rescan())}
          >
            <RefreshCw size={12} className={isPending ? 'animate-spin' : undefined} />
            Rescan
          </Button>
        </>
      }
      placeholder="Search by name, folder or branch…"
      text={text}
      onText={setText}
      startsAt={selected ?? undefined}
      empty={`No repository matches "${text}"`}
      footer={
        <>
          <span>↑↓ navigate</span>
          <span>Enter switch</span>
        </>
      }
      onClose={closeOverlay}
    >
      {shown.map(({ path, name, relativePath, branch }) => (
        <PickerRow
          key={path}
          value={path}
          icon={<FolderGit2 size={16} className={classes('shrink-0', path === selected && 'text-accent')} />}
          label={
            <>
              {name}
              {path === selected && (
                <span className="ml-2 text-xs text-accent">
                  <Check size={12} className="inline" /> Current
                </span>
              )}
            </>
          }
          hint={relativePath || 'Project root'}
          onSelect={() => onSelect(path)}
        >
          {branch && (
            <span className="flex max-w-48 items-center gap-1 rounded-sm border border-border px-1.5 text-xs">
              <GitBranch size={11} className="shrink-0" />
              <span className="truncate">{branch}</span>
            </span>
          )}
        </PickerRow>
      ))}
    </Picker>
  );
}

function SwitcherRow({ repos, selected }: GitRepoList): ReactNode {
  const { mutateAsync: selectRepo, isPending } = useSelectRepo();
  const current = repos.find(({ path }) => path === selected);
  const choose = (path: string) => {
    closeOverlay();
    if (path !== selected) void attemptGit("Couldn't switch repository", () => selectRepo(path));
  };
  const open = () =>
    lateOverlay(async () => ({ default: () => <RepositorySwitcherDialog onSelect={choose} /> })).open();
  return (
    <button
      type="button"
      aria-haspopup="dialog"
      title={current?.path ?? NONE_CHOSEN}
      className="flex h-8 w-full shrink-0 items-center gap-1.5 border-b border-border px-2 text-text-muted hover:bg-hover"
      onClick={open}
    >
      {isPending ? <Spinner /> : <FolderGit2 size={14} className="shrink-0" />}
      <span className="flex-1 truncate text-left">
        <span className="text-text">{current?.name ?? NONE_CHOSEN}</span>{' '}
        {current?.relativePath !== current?.name && <span className="text-xs">{current?.relativePath}</span>}
      </span>
      <ChevronsUpDown size={14} className="shrink-0" />
    </button>
  );
}

/** Only for a project with several repositories. */
export function RepositorySwitcher(): ReactNode {
  const { data: list } = useGitRepos();
  return list && list.repos.length > 1 && <SwitcherRow {...list} />;
}
