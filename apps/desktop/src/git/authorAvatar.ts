/*
 * Finds the URL of a picture for a commit's author. A GitHub no-reply address yields it without a
 * request; otherwise GitHub is asked about the commit, provided that the main remote lies there,
 * and Gravatar is the last resort. `resolveAuthorAvatar` is the way in: it normalizes the address,
 * which is the key of `avatars`, and starts a lookup only if no usable entry is there.
 */
import { createHash } from 'node:crypto';
import { dedupeInFlight } from './dedupeInFlight';
import { gitUnasked } from './gitUnasked';
import { listRemotes, mainRemoteOf, urlOfRemote } from './remotes';

const SIZE = 64;
const REQUEST_LIMIT = 5000;
/**
 * One hour in milliseconds. A fallback is looked up again after that, since the commit may have
 * been pushed by then.
 */
const FALLBACK_FOR = 3_600_000;

const isCommitHash = (text: string): boolean => /^[0-9a-f]{7,64}$/i.test(text);

function githubNoReplyAvatarUrl(email: string): string | null {
  // "12+ann" before the @ gives the id 12, which is preferred because it survives a change of
  // login; "ann" alone gives only the login.
  const [, id, login] = /^(?:(\d+)\+)?([^@\s]+)@users\.noreply\.github\.com$/.exec(email) ?? [];
  if (id) return `https://avatars.githubusercontent.com/u/${id}?s=${SIZE}&v=4`;
  return login ? `https://github.com/${encodeURIComponent(login)}.png?size=${SIZE}` : null;
}

/** Answers 404 where it has no picture, so the initials stay. */
const gravatarUrl = (email: string): string =>
  `https://www.gravatar.com/avatar/${createHash('sha256').update(email).digest('hex')}?s=${SIZE}&d=404`;

function parseGitHubRemote(url: string): { owner: string; repo: string } | null {
  const form =
    /^(?:https?:\/\/(?:[^@/]+@)?|ssh:\/\/git@|git@)github\.com[:/]([\w-]+)\/([\w.-]+?)(?:\.git)?\/?$/i;
  const [, owner, repo] = form.exec(url.trim()) ?? [];
  return owner && repo ? { owner, repo } : null;
}

async function fetchGitHubCommitAvatar(owner: string, repo: string, commit: string): Promise<string | null> {
  // Also stops the empty hash that `askGitHub` passes on when no pushed commit of the author is
  // found.
  if (!isCommitHash(commit)) return null;
  const response = await fetch(`https://api.github.com/repos/${owner}/${repo}/commits/${commit}`, {
    headers: { Accept: 'application/vnd.github+json', 'User-Agent': 'Pelmor' },
    signal: AbortSignal.timeout(REQUEST_LIMIT),
  });
  if (!response.ok) return null;
  const url = ((await response.json()) as { author?: { avatar_url?: string } | null }).author?.avatar_url;
  return url ? `${url}${url.includes('?') ? '&' : '?'}s=${SIZE}` : null;
}

async function askGitHub(repository: string, email: string, hash: string): Promise<string | null> {
  const remote = mainRemoteOf(await listRemotes(repository));
  const hosted = remote && parseGitHubRemote(await urlOfRemote(repository, remote));
  if (!hosted) return null;
  const found = await fetchGitHubCommitAvatar(hosted.owner, hosted.repo, hash);
  if (found) return found;
  // The commit may not be pushed yet; an earlier one of the author may be.
  const search = ['--remotes', '-n', '1', '--format=%H', '--fixed-strings', '-i', `--author=<${email}>`];
  const pushed = (await gitUnasked(repository, ['log', ...search])).trim();
  // The same hash has just been asked about without success, so a second request would bring
  // nothing new.
  return pushed === hash ? null : fetchGitHubCommitAvatar(hosted.owner, hosted.repo, pushed);
}

const avatars = new Map<string, { url: string; at: number; final: boolean }>();

const lookUp = dedupeInFlight(async (email, hash: string, repository: string | null): Promise<string> => {
  // A failure of git or the network, or a timeout, counts as "not found" and leads to Gravatar.
  const found =
    githubNoReplyAvatarUrl(email) ??
    (repository && (await askGitHub(repository, email, hash).catch(() => null)));
  const url = found || gravatarUrl(email);
  avatars.set(email, { url, at: Date.now(), final: Boolean(found) });
  return url;
});

export async function resolveAuthorAvatar(
  email: string,
  hash: string,
  repository: string | null,
): Promise<string | null> {
  const key = email.trim().toLowerCase();
  if (!key) return null;
  const known = avatars.get(key);
  return known && (known.final || Date.now() - known.at < FALLBACK_FOR)
    ? known.url
    : lookUp(key, hash, repository);
}
