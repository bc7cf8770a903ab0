/*
 * Lists the files that a commit changed, as rows that open a diff or the file as it was at that
 * commit. The list asks for the files by commit hash and shows a loading bar, a line for an empty
 * result, or the rows through PagedList. A row turns its status code into a label and color, and
 * trades its line counts for action buttons while it is hovered or holds the focus.
 */
import type { GitCommitFile } from '@pelmor/contract';
import { FileDiff, FileText } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import { FileIcon } from '../../elements/FileIcon';
import { FileName } from '../../elements/FileName';
import { Logo } from '../../elements/Logo';
import { fileName } from '../../helpers/paths';
import { type CommitName, openCommitFileDiff, openFileAtCommit } from '../data/gitTabs';
import { useGitCommitFiles } from '../data/queries';
import { FolderName } from '../elements/FolderName';
import { type ChangeKind, GIT_STATUS_LETTERS, GitStatusLetter, MODIFIED } from '../elements/GitStatusLetter';
import { PagedList } from '../elements/PagedList';
import { ScmIconButton } from '../elements/ScmIconButton';

/**
 * The order matters: U comes after the spread and so replaces whatever the shared letters hold for
 * it.
 */
const COMMIT_FILE_STATUS: Record<string, ChangeKind> = {
  ...GIT_STATUS_LETTERS,
  U: { label: 'Unmerged', color: 'text-vcs-removed' },
};

const CommitFileIcon = ({ name }: { name: string }): ReactNode =>
  name.endsWith('.pelm') ? (
    <span aria-hidden className="shrink-0 text-accent">
      <Logo size={14} label="" />
    </span>
  ) : (
    <FileIcon name={name} size={14} />
  );

/**
 * Memoized on the identity of file and commit, so a render of the list leaves a row alone as long
 * as it gets the same two objects.
 */
const CommitFileRow = memo(function CommitFileRow({
  file,
  commit,
}: {
  file: GitCommitFile;
  commit: CommitName;
}): ReactNode {
  const { path, oldPath, status, insertions, deletions } = file;
  // A code without an entry counts as modified, so the title and the status letter below can rely
  // on a kind.
  const kind = COMMIT_FILE_STATUS[status] ?? MODIFIED;
  // Shared by the row's main button and the "Open Changes" icon. That icon is kept out of the tab
  // order because it repeats the main button. "Open File at This Commit" stays reachable by Tab
  // and is missing for status D, since a deleted file has no content at that commit.
  const openChanges = () => openCommitFileDiff(commit, path);
  return (
    <div className="group flex h-[22px] items-center gap-1 pr-2 hover:bg-hover">
      <button
        type="button"
        title={`${oldPath ? `${oldPath} → ` : ''}${path} • ${kind.label}`}
        aria-label={path}
        className="flex h-full min-w-0 flex-auto items-center gap-1.5 pl-1"
        onClick={openChanges}
      >
        <CommitFileIcon name={fileName(path)} />
        <FileName name={fileName(path)} className={status === 'D' ? 'line-through opacity-70' : undefined} />
        <FolderName path={path} />
      </button>
      <div className="hidden group-focus-within:flex group-hover:flex">
        <ScmIconButton label="Open Changes" tabIndex={-1} onClick={openChanges}>
          <FileDiff size={13} />
        </ScmIconButton>
        {status !== 'D' && (
          <ScmIconButton label="Open File at This Commit" onClick={() => openFileAtCommit(commit, path)}>
            <FileText size={13} />
          </ScmIconButton>
        )}
      </div>
      {/* They go, both of them, before the name is cut. */}
      <div className="whole-parts shrink-[99999] text-xs tabular-nums group-focus-within:hidden group-hover:hidden before:h-lh before:content-['']">
        <span className="flex gap-1">
          {insertions > 0 && <span className="text-vcs-added">+{insertions}</span>}
          {deletions > 0 && <span className="text-vcs-removed">-{deletions}</span>}
        </span>
      </div>
      <GitStatusLetter code={status} kind={kind} />
    </div>
  );
});

export function CommitFilesList({ commit }: { commit: CommitName }): ReactNode {
  // The details card uses the same hook with the same hash, so both views take their files from
  // one source.
  const { data: files, isLoading } = useGitCommitFiles(commit.hash);
  if (isLoading) {
    return (
      <div
        role="status"
        aria-busy="true"
        aria-label="Loading"
        className="flex h-[22px] animate-late-in items-center gap-1.5 pl-1"
      >
        <div className="size-3 rounded-sm bg-active" />
        <div className="h-2 w-[55%] rounded bg-active" />
      </div>
    );
  }
  // Reached with an empty list, and also when loading has ended without data.
  if (!files?.length) return <p className="pl-1 text-sm leading-[22px] text-text-muted">No files changed</p>;
  return (
    <fieldset aria-label={`Files changed in ${commit.shortHash}`} className="min-w-0">
      <PagedList
        items={files}
        renderRow={(file) => <CommitFileRow key={file.path} file={file} commit={commit} />}
      />
    </fieldset>
  );
}
