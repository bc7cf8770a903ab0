/*
 * Draws the details of one commit: author, date, co-authors, message, change totals, id and a link
 * to the hosting service. The card renders at once from its log entry, and queries keyed by the
 * hash fill in the rest: the log's author, date and message stand in for the details, and a
 * pulsing bar for the totals. The link appears once a page address can be built from the remote.
 * The avatar works alike, with initials first and an image laid over them when it has loaded.
 */
import type { GitCommitFile, GitLogEntry } from '@pelmor/contract';
import { shorten } from '@pelmor/engine';
import { Check, Clock, Copy, ExternalLink, GitCommitHorizontal, User } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { classes } from '../../elements/classes';
import { externalLinkHandler } from '../../elements/externalLinkHandler';
import { SetiIcon } from '../../elements/FileIcon';
import { counted } from '../../helpers/counted';
import { useCopied } from '../../helpers/useCopied';
import { useGitAuthorAvatar, useGitCommitDetails, useGitCommitFiles, useGitRemoteUrl } from '../data/queries';
import { ScmIconButton } from '../elements/ScmIconButton';
import {
  authorInitials,
  buildCommitWebUrl,
  formatLongDate,
  formatRelativeDate,
  parseCoAuthors,
  reflowCommitMessage,
} from './commitTexts';

function AvatarImage({ url }: { url: string }): ReactNode {
  // The image starts transparent over the initials and fades in on load. A failure removes the
  // element, so the initials beneath stay visible instead of a broken picture. The parent passes
  // the URL as key, so a new URL mounts a fresh image and doesn't inherit an earlier 'failed'.
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>('loading');
  return (
    state !== 'failed' && (
      <img
        src={url}
        alt=""
        referrerPolicy="no-referrer"
        draggable={false}
        className={classes(
          'absolute inset-0 size-full transition-opacity duration-150',
          state === 'loading' && 'opacity-0',
        )}
        onLoad={() => setState('loaded')}
        onError={() => setState('failed')}
      />
    )
  );
}

function AuthorAvatar({
  name,
  email,
  hash,
  color,
}: {
  name: string;
  email?: string;
  hash: string;
  color: string;
}): ReactNode {
  // The email is undefined until the commit details arrive, so the hook has to be called without
  // one at first.
  const { data: url } = useGitAuthorAvatar(email, hash);
  return (
    <span
      aria-hidden
      className="relative flex size-5 shrink-0 items-center justify-center overflow-hidden rounded text-2xs font-bold text-bg"
      style={{ background: color }}
    >
      {authorInitials(name)}
      {url && <AvatarImage key={url} url={url} />}
    </span>
  );
}

function CopyCommitIdButton({ hash }: { hash: string }): ReactNode {
  const { isCopied, copy } = useCopied();
  return (
    <ScmIconButton
      label="Copy Commit ID"
      tip={isCopied ? 'Copied' : undefined}
      className="text-accent"
      onClick={() => copy(hash)}
    >
      {isCopied ? <Check size={12} className="text-vcs-added" /> : <Copy size={12} />}
    </ScmIconButton>
  );
}

/**
 * The two names must match the provider strings of buildCommitWebUrl; in lower case they serve as
 * icon names. Bitbucket and hosts that go by their own name get the general link icon.
 */
const ProviderIcon = ({ provider }: { provider: string }): ReactNode =>
  provider === 'GitHub' || provider === 'GitLab' ? (
    <SetiIcon icon={provider.toLowerCase()} size={18} />
  ) : (
    <ExternalLink size={12} />
  );

function ChangeSummary({ files }: { files: GitCommitFile[] | undefined }): ReactNode {
  // Undefined means the files aren't known yet. An empty list is an answer and goes on to a count
  // of 0 files.
  if (!files)
    return <div role="status" aria-busy="true" className="my-1 h-2 w-1/2 animate-pulse rounded bg-active" />;
  // Sums one count over the files and drops the whole part, comma included, when the sum is 0. The
  // slice cuts the plural s, so 'insertions' reaches counted as 'insertion'. Two files with 3 and
  // 4 insertions and no deletions give a single part with the sum 7.
  const part = (count: 'insertions' | 'deletions', sign: string, color: string) => {
    const sum = files.reduce((total, file) => total + file[count], 0);
    return (
      sum > 0 && (
        <>
          ,{' '}
          <span className={color}>
            {counted(sum, count.slice(0, -1))}({sign})
          </span>
        </>
      )
    );
  };
  return (
    <p>
      {counted(files.length, 'file')} changed
      {part('insertions', '+', 'text-vcs-added')}
      {part('deletions', '-', 'text-vcs-removed')}
    </p>
  );
}

/** Shows what the log knows until the details are there. */
export function CommitDetailsCard({ commit, color }: { commit: GitLogEntry; color: string }): ReactNode {
  const { hash, shortHash } = commit;
  const { data: details } = useGitCommitDetails(hash);
  const { data: files } = useGitCommitFiles(hash);
  // Null while the remote is unknown or when no host and path can be read from it; the separator
  // and the button are then left out.
  const link = buildCommitWebUrl(useGitRemoteUrl().data, hash);
  // The name is shortened here, before the avatar takes its initials, so the initials belong to
  // the name that is shown.
  const name = shorten(details?.authorName ?? commit.author);
  const date = details?.authorDate ?? commit.date;
  return (
    <div className="divide-y divide-border text-sm select-text *:px-3 *:py-1.5">
      <div className="flex flex-col gap-1.5">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1 pt-1">
          <AuthorAvatar name={name} email={details?.authorEmail} hash={hash} color={color} />
          <span title={details?.authorEmail} className="min-w-0 truncate font-medium text-accent">
            {name}
          </span>
          <span className="flex items-center gap-1 text-xs text-text-muted">
            <Clock size={12} className="shrink-0" />
            {formatRelativeDate(date)} ({formatLongDate(date)})
          </span>
        </div>
        {parseCoAuthors(details?.body).map((coAuthor) => (
          <p
            key={coAuthor.email}
            title={coAuthor.email}
            className="flex items-center gap-1.5 text-text-muted"
          >
            <User size={12} className="shrink-0" />
            <span className="truncate text-accent">{shorten(coAuthor.name)}</span> (Co-author)
          </p>
        ))}
        <p className="max-h-48 overflow-y-auto wrap-anywhere whitespace-pre-wrap">
          {details ? reflowCommitMessage(shorten(`${details.subject}\n\n${details.body}`)) : commit.message}
        </p>
      </div>
      <div className="text-text-muted">
        <ChangeSummary files={files} />
      </div>
      <div className="flex items-center gap-1.5 text-accent">
        <GitCommitHorizontal size={14} />
        <span title={hash} className="font-mono">
          {shortHash}
        </span>
        <CopyCommitIdButton hash={hash} />
        {link && (
          <>
            <span className="text-text-muted">|</span>
            <button
              type="button"
              className="flex items-center gap-1 hover:underline"
              onClick={externalLinkHandler(link.url)}
            >
              <ProviderIcon provider={link.provider} />
              Open on {link.provider}
            </button>
          </>
        )}
      </div>
    </div>
  );
}
