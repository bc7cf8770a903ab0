/*
 * Holds the rules of the clone form apart from its markup: how an address sets the mode, which
 * combinations are refused, and what is sent. The form calls modeForUrl at each edit of the
 * address and cloneProblemOf on submit. It calls cloneRequestOf once no problem is found, so that
 * function checks nothing itself.
 */
import type { CloneRequest } from '../data/mutations';

export const EXAMPLE_URL = 'https://github.com/user/repo.git';
/** In a narrow field it ends at a slash. */
export const URL_PLACEHOLDER = EXAMPLE_URL.replaceAll('/', '/\u200b');

export interface CloneFields {
  url: string;
  mode: 'auto' | 'token' | 'ssh';
  token: string;
  keyPath: string;
  passphrase: string;
}

export const EMPTY_CLONE_FIELDS: CloneFields = {
  url: '',
  mode: 'auto',
  token: '',
  keyPath: '',
  passphrase: '',
};

/** The way of signing in follows the kind of address. */
export function modeForUrl(url: string, mode: CloneFields['mode']): CloneFields['mode'] {
  if (/^(git@|ssh:\/\/)/.test(url.trim())) return 'ssh';
  return mode === 'ssh' && /^https?:\/\//.test(url.trim()) ? 'auto' : mode;
}

/** Why nothing is sent, as a toast. */
export function cloneProblemOf({
  url: typed,
  mode,
}: CloneFields): { title: string; description?: string } | null {
  const url = typed.trim();
  const isHttp = /^https?:\/\/.+\/.+/.test(url);
  const isSsh = /^(git@[^:]+:|ssh:\/\/).+\/.+/.test(url);
  if (!url) return { title: 'Repository URL required' };
  if (!isHttp && !isSsh && !/^git:\/\/.+\/.+/.test(url)) {
    return {
      title: 'Invalid repository URL',
      description: `Use a valid HTTPS (${EXAMPLE_URL}) or SSH (git@github.com:user/repo) URL.`,
    };
  }
  if (mode === 'auto' && isSsh) {
    return {
      title: 'SSH URLs require SSH key authentication',
      description: "Switch to 'SSH Key' mode or use an https:// URL with Auto.",
    };
  }
  if (mode === 'token' && !isHttp) {
    return {
      title: 'Token authentication requires an HTTPS URL',
      description: 'Change the URL to https:// or switch to SSH key authentication.',
    };
  }
  if (mode === 'ssh' && !isSsh) {
    return {
      title: 'SSH key authentication requires an SSH URL',
      description: 'Change the URL to git@host:user/repo format or switch to token authentication.',
    };
  }
  return null;
}

/** Only the secrets of the chosen way are sent. */
export function cloneRequestOf({ url, mode, token, keyPath, passphrase }: CloneFields): CloneRequest {
  const repoUrl = url.trim();
  if (mode === 'auto') return { repoUrl };
  if (mode === 'token') return { repoUrl, token: token.trim() || undefined };
  // Without a key file the agent signs in, and a typed passphrase is left out because it belongs
  // to the file.
  if (!keyPath.trim()) return { repoUrl, useSshAgent: true };
  return { repoUrl, sshKeyPath: keyPath.trim(), sshPassphrase: passphrase.trim() || undefined };
}
