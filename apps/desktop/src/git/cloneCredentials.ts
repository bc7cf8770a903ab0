import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { GitCloneOptions } from '@pelmor/contract';
import { quoted, withHelperFolder } from './withHelperFolder';

export interface CloneLogin {
  url: string;
  /** Git's own options, before the command. */
  settings: string[];
  env: NodeJS.ProcessEnv;
}

const SSH = 'ssh -o StrictHostKeyChecking=accept-new';

const print = (text: string): string => `printf '%s\\n' ${quoted(text)}`;

/** Removes what would choose an editor, a prompt or another way to sign in. */
function buildGitEnvironment(): NodeJS.ProcessEnv {
  const names = Object.keys(process.env).filter((name) =>
    /^(editor|pager|prefix|ssh_askpass|visual|git_.*)$/i.test(name),
  );
  return { ...Object.fromEntries(names.map((name) => [name, undefined])), GIT_TERMINAL_PROMPT: '0' };
}

/** Answers for the clone's own host only: after a redirect, git asks in the name of another. */
function tokenScript({ origin, host }: URL, token: string): string {
  const origins = [...new Set([origin, `https://${host}`])];
  const user = origins.map((one) => quoted(`Username for '${one}': `));
  const password = origins.map((one) => `${quoted(`Password for '${one}': `).replace('://', "://'*'@")}`);
  return `case "$1" in\n${user.join('|')}) ${print('oauth2')};;\n${password.join('|')}) ${print(token)};;\n*) exit 1;;\nesac`;
}

/** Never answers a server's question. A wrong passphrase shows only in the same ssh asking again. */
const passphraseScript = (passphrase: string): string =>
  [
    'case "$1" in "Enter passphrase for "*) ;; *) exit 1;; esac',
    'if [ -e "$0.$PPID" ]; then echo "Bad passphrase" >&2; exit 1; fi',
    ': > "$0.$PPID"',
    print(passphrase),
  ].join('\n');

const withAskpass = <Result>(script: string, use: (program: string) => Promise<Result>): Promise<Result> =>
  withHelperFolder(
    async (folder) => {
      const program = join(folder, 'askpass.sh');
      await writeFile(program, `#!/bin/sh\n${script}\n`, { flag: 'wx', mode: 0o700 });
      return use(program);
    },
    { hasSecret: true },
  );

function httpAddress(url: string): URL {
  if (!URL.canParse(url))
    throw new Error('Invalid repository URL. For token authentication use an https:// URL.');
  const address = new URL(url);
  if (!/^https?:$/.test(address.protocol)) {
    throw new Error('Access tokens only work with HTTPS URLs. For SSH, configure an SSH key instead.');
  }
  return address;
}

/** Secrets reach git through an askpass program, never through its arguments or its environment. */
export function withCloneLogin<Result>(
  url: string,
  { token, useSshAgent, sshKeyPath, sshPassphrase }: GitCloneOptions,
  clone: (login: CloneLogin) => Promise<Result>,
): Promise<Result> {
  const env = buildGitEnvironment();
  const plainly = (more: NodeJS.ProcessEnv) => clone({ url, settings: [], env: { ...env, ...more } });
  if (token) {
    const address = httpAddress(url);
    // No stored password answers instead, and the prompts name the host without a path.
    const settings = ['-c', 'credential.helper=', '-c', 'credential.useHttpPath=false'];
    return withAskpass(tokenScript(address, token), (GIT_ASKPASS) =>
      clone({ url: address.href, settings, env: { ...env, GIT_ASKPASS } }),
    );
  }
  if (useSshAgent) return plainly({ GIT_SSH_COMMAND: `${SSH} -o BatchMode=yes` });
  if (!sshKeyPath) return plainly({});
  const GIT_SSH_COMMAND = `${SSH} -i ${quoted(sshKeyPath)} -o IdentitiesOnly=yes -o PreferredAuthentications=publickey`;
  if (!sshPassphrase) return plainly({ GIT_SSH_COMMAND });
  return withAskpass(passphraseScript(sshPassphrase), (SSH_ASKPASS) =>
    plainly({
      GIT_SSH_COMMAND,
      SSH_ASKPASS,
      SSH_ASKPASS_REQUIRE: 'force',
      DISPLAY: process.env.DISPLAY ?? '',
    }),
  );
}
