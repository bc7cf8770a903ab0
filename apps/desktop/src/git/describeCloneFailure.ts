import type { GitCloneOptions } from '@pelmor/contract';

const rulesFor = ({ token, useSshAgent }: GitCloneOptions): [RegExp, string][] => [
  [
    /Repository not found|repository '[^']*' not found|does not exist/,
    token
      ? "Repository not found, or your access token can't see it. Check the URL and that the token has access to this repository."
      : 'Repository not found. Check the URL — if the repository is private, switch to Access Token or SSH Key.',
  ],
  [/Bad passphrase|incorrect passphrase/, 'The SSH key passphrase is incorrect. Re-enter it and try again.'],
  [
    /Host key verification failed/,
    "The server's SSH host key could not be verified. Connect once from a terminal (ssh -T git@<host>) to trust it, then try again.",
  ],
  [
    /Permission denied \(publickey|No such identity/,
    useSshAgent
      ? "SSH authentication failed. Add your key to the agent (ssh-add ~/.ssh/id_ed25519) and make sure it's registered with your git host."
      : 'SSH authentication failed. Check the key file path and that the key is registered with your git host.',
  ],
  [
    /Authentication failed|terminal prompts disabled|could not read (Username|Password)|\b40[13]\b/,
    token
      ? `The access token was rejected. Check that it's correct, hasn't expired, and has read access to this repository (e.g. the "repo" scope on GitHub).`
      : 'This repository needs authentication. Switch to Access Token and paste a personal access token, or use SSH Key.',
  ],
  [
    /invalid url|not a valid URL|unsupported protocol|[Uu]nable to find remote helper/,
    'Invalid repository URL. Use an https:// or git@host:owner/repo URL.',
  ],
  [
    /Name or service not known|Could not resolve host|Failed to connect|Connection (timed out|refused)|Network is unreachable/,
    "Couldn't reach the git server. Check your internet connection and the repository URL.",
  ],
  [
    /SSL certificate problem|server certificate verification failed/,
    "The server's SSL certificate couldn't be verified. If you're behind a corporate proxy, configure git's http.sslCAInfo.",
  ],
  [
    /already exists and is not an empty directory/,
    'A folder with that name already exists in the project directory. Rename or remove it and try again.',
  ],
];

/** A sentence that says what to do, or git's own words. */
export const describeCloneFailure = (text: string, options: GitCloneOptions): string =>
  rulesFor(options).find(([test]) => test.test(text))?.[1] ?? text;
