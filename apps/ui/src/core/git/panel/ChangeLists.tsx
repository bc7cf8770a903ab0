import type { GitStatusSummary } from '@pelmor/contract';
import {
  CircleCheck,
  FileMinus,
  FilePen,
  FilePlus,
  type LucideIcon,
  Minus,
  Plus,
  TriangleAlert,
  Undo2,
} from 'lucide-react';
import { memo, type ReactNode, useCallback, useState } from 'react';
import { toast } from 'sonner';
import { classes } from '../../elements/classes';
import { FileName } from '../../elements/FileName';
import { INHERITED_CONFIG_FILE_NAME } from '../../helpers/inheritedConfig';
import { fileName } from '../../helpers/paths';
import { attemptGit } from '../data/friendlyGitError';
import { openConflict, openWorkingTreeDiff } from '../data/gitTabs';
import { useDiscardChanges, useStageFiles, useUnstageFiles } from '../data/mutations';
import { useGitBranches } from '../data/queries';
import { FolderName } from '../elements/FolderName';
import { GitStatusLetter } from '../elements/GitStatusLetter';
import { PagedList } from '../elements/PagedList';
import { ScmIconButton } from '../elements/ScmIconButton';
import { CollapsibleRegion, SectionHeader } from '../elements/Section';
import { useRowFocus } from './useRowFocus';

const ICONS: Record<string, [LucideIcon, string]> = {
  U: [FilePlus, 'text-vcs-added'],
  D: [FileMinus, 'text-vcs-removed'],
  '!': [TriangleAlert, 'text-warning'],
};

interface FileRowProps {
  path: string;
  /** "!" for a conflict. */
  letter: string;
  onOpen: () => void;
  /** Shown while the row has the pointer or the focus. */
  children: ReactNode;
}

function FileRow({ path, letter, onOpen, children }: FileRowProps): ReactNode {
  const [Icon, color] = ICONS[letter] ?? [FilePen, 'text-vcs-modified'];
  return (
    <div data-scm-row className="group flex h-[22px] items-center pr-2 hover:bg-hover">
      <button
        type="button"
        title={path}
        aria-label={path}
        className="flex h-full min-w-0 flex-1 items-center gap-1.5 pl-4"
        onClick={onOpen}
      >
        <Icon size={14} className={classes('shrink-0', color)} />
        <FileName name={fileName(path)} />
        <FolderName path={path.replace(/\/$/, '')} />
      </button>
      <div className="hidden shrink-0 group-focus-within:flex group-hover:flex">{children}</div>
      <GitStatusLetter code={letter} />
    </div>
  );
}

interface ListSectionProps {
  name: string;
  count: number;
  actions: ReactNode;
  children: ReactNode;
}

function ListSection({ name, count, actions, children }: ListSectionProps): ReactNode {
  const [open, setOpen] = useState(true);
  return (
    count > 0 && (
      <section aria-label={name} data-scm-section>
        <SectionHeader open={open} onToggle={() => setOpen(!open)} actions={actions}>
          {name} ({count})
        </SectionHeader>
        <CollapsibleRegion open={open}>{children}</CollapsibleRegion>
      </section>
    )
  );
}

function ConflictsSection({ paths }: { paths: string[] }): ReactNode {
  const row = (path: string) => (
    <FileRow key={path} path={path} letter="!" onOpen={() => openConflict(path)}>
      <button type="button" tabIndex={-1} className="text-xs text-accent" onClick={() => openConflict(path)}>
        Open →
      </button>
    </FileRow>
  );
  return (
    <ListSection
      name="Conflicts"
      count={paths.length}
      actions={
        // Whole or not at all: what is before it keeps the first line.
        <span className="whole-parts shrink-[99999] pl-1.5 text-xs text-warning before:h-lh before:content-['']">
          click to resolve
        </span>
      }
    >
      <PagedList items={paths} renderRow={row} />
    </ListSection>
  );
}

type FileAction = 'stage' | 'unstage' | 'discard';

interface ChangeRowProps {
  path: string;
  letter: string;
  isStaged: boolean;
  base: string;
  oldPath?: string;
  onAction: (action: FileAction, path: string, letter: string) => void;
}

const ChangeRow = memo(function ChangeRow({
  path,
  letter,
  isStaged,
  base,
  oldPath,
  onAction,
}: ChangeRowProps): ReactNode {
  const button = (action: FileAction, label: string, Icon: LucideIcon) => (
    <ScmIconButton label={label} onClick={() => onAction(action, path, letter)}>
      <Icon size={14} />
    </ScmIconButton>
  );
  return (
    <FileRow path={path} letter={letter} onOpen={() => openWorkingTreeDiff(base, path, oldPath)}>
      {isStaged ? button('unstage', 'Unstage', Minus) : button('stage', 'Stage', Plus)}
      {!isStaged && button('discard', 'Discard changes', Undo2)}
    </FileRow>
  );
});

function useFileActions() {
  const { mutateAsync: stage } = useStageFiles();
  const { mutateAsync: unstage } = useUnstageFiles();
  const { mutateAsync: discard } = useDiscardChanges();
  const onAction = useCallback(
    (action: FileAction, path: string, letter: string) => {
      if (action === 'stage') return attemptGit('Failed to stage file', () => stage([path]));
      if (action === 'unstage') return attemptGit('Failed to unstage file', () => unstage([path]));
      return attemptGit('Failed to discard changes', async () => {
        if ((await discard([path])) !== true) return;
        if (letter === 'U') toast.success('File deleted', { description: `Deleted ${path}` });
        else toast.success('Changes discarded', { description: `Discarded changes in ${path}` });
      });
    },
    [stage, unstage, discard],
  );
  return {
    onAction,
    stageAll: (files: GitStatusSummary['files']) =>
      attemptGit('Failed to stage changes', async () => {
        await stage(files.map(({ path }) => path));
        // A colleague's `.gitignore` may share what was private until now.
        const shared = files.filter(
          ({ path, workingTree }) => workingTree === '?' && fileName(path) === INHERITED_CONFIG_FILE_NAME,
        );
        if (shared.length > 0)
          toast.warning('Inherited settings are staged', {
            description: `Whoever pulls them gets the passwords in them, too: ${shared.map(({ path }) => path).join(', ')}`,
            duration: 15_000,
          });
      }),
    unstageAll: (paths: string[]) => attemptGit('Failed to unstage changes', () => unstage(paths)),
    discardAll: (paths: string[]) =>
      attemptGit('Failed to discard changes', async () => {
        if ((await discard(paths)) === true) toast.success('All changes discarded');
      }),
  };
}

export const ChangeLists = memo(function ChangeLists({ status }: { status: GitStatusSummary }): ReactNode {
  const { onAction, stageAll, unstageAll, discardAll } = useFileActions();
  const rowFocus = useRowFocus();
  const activeBranch = useGitBranches().data?.activeBranch;
  const base = status.current ?? activeBranch ?? 'HEAD';
  const staged = status.files.filter((file) => file.status === 'staged');
  const changes = status.files.filter(({ workingTree }) => workingTree.trim());
  const oldPaths = new Map(status.renamed.map(({ from, to }) => [to, from]));
  const row = (path: string, code: string, isStaged: boolean) => (
    <ChangeRow
      key={path}
      path={path}
      letter={code === '?' ? 'U' : code}
      isStaged={isStaged}
      base={base}
      oldPath={oldPaths.get(path)}
      onAction={onAction}
    />
  );
  return (
    <div {...rowFocus} tabIndex={-1} className="min-h-12 flex-1 overflow-y-auto outline-none">
      <ConflictsSection paths={status.conflicted} />
      <ListSection
        name="Staged"
        count={staged.length}
        actions={
          <ScmIconButton label="Unstage all" onClick={() => unstageAll(status.staged)}>
            <Minus size={14} />
          </ScmIconButton>
        }
      >
        <PagedList items={staged} renderRow={({ path, index }) => row(path, index, true)} />
      </ListSection>
      <ListSection
        name="Changes"
        count={changes.length}
        actions={
          <>
            <ScmIconButton label="Stage all" onClick={() => stageAll(changes)}>
              <Plus size={14} />
            </ScmIconButton>
            <ScmIconButton
              label="Discard all changes"
              onClick={() => discardAll(changes.map(({ path }) => path))}
            >
              <Undo2 size={14} />
            </ScmIconButton>
          </>
        }
      >
        <PagedList items={changes} renderRow={({ path, workingTree }) => row(path, workingTree, false)} />
      </ListSection>
      {status.files.length + status.conflicted.length === 0 && (
        <div className="flex flex-col items-center gap-1 p-6 text-center text-text-muted">
          <CircleCheck size={20} strokeWidth={1.5} />
          <p className="text-text">No changes</p>
          <p className="text-sm">{status.merging ? 'Commit to conclude the merge' : 'Working tree clean'}</p>
        </div>
      )}
    </div>
  );
});
