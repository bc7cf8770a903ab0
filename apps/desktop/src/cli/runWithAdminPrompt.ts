import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { shell } from '../shell';

interface PromptError {
  code?: number | string;
  stderr?: string;
  message?: string;
}

/** The exit code of pkexec when its dialog was closed. */
const DISMISSED = 126;

const run = promisify(execFile);
const appleScriptText = (text: string) => `"${text.replace(/[\\"]/g, '\\$&')}"`;

/** Runs a shell command as the administrator. On Linux the system words the prompt itself. */
export async function runWithAdminPrompt(command: string, prompt: string): Promise<void> {
  if (shell.app.platform === 'darwin') {
    const script = `do shell script ${appleScriptText(command)} with prompt ${appleScriptText(prompt)} with administrator privileges`;
    await run('osascript', ['-e', script]);
    return;
  }
  // Its own agent would ask in the terminal that started us, where nobody looks.
  await run('pkexec', ['--disable-internal-agent', '/bin/sh', '-c', command]).catch(
    (failure: PromptError) => {
      // A missing program gives EACCES when a folder of the PATH can't be read.
      if (failure.code === 'ENOENT' || failure.code === 'EACCES')
        throw new Error('pkexec, which asks for the password, is not installed');
      throw failure.code === DISMISSED ? new Error('User did not grant permission') : failure;
    },
  );
}

function textOf(failure: unknown): string {
  const { stderr = '', message = '' } = failure as PromptError;
  return `${stderr}\n${message}`;
}

export const isAdminPromptCancelled = (failure: unknown): boolean =>
  /\(-128\)|user cancell?ed|did not grant permission/i.test(textOf(failure));

export function adminErrorText(failure: unknown): string {
  const lines = textOf(failure)
    .split('\n')
    .map((line) => line.trim());
  const reason = (lines.find((line) => line && !line.startsWith('Command failed:')) ?? '')
    .replace(/\(-?\d+\)$/, '')
    .replace(/^\d+:\d+: execution error:\s*/i, '')
    .replace(/[.\s]+$/, '');
  return reason || 'Unknown error';
}
