/*
 * Creates and removes the link that makes `pelmor` a terminal command, and tells whether it is
 * there. Both changes first look at what occupies the path, refuse to touch anything foreign, and
 * ask for administrator rights where needed. Failures come back as results with a message, and
 * often a command to run by hand, instead of as rejections. Success is recorded in the user
 * settings, which `reconcileCliInstall` reads at a later upgrade.
 */
import { exec } from 'node:child_process';
import { existsSync } from 'node:fs';
import { chmod, unlink } from 'node:fs/promises';
import { dirname } from 'node:path';
import { promisify } from 'node:util';
import type { CliCommandResult } from '@pelmor/contract';
import { messageOf } from '../log/appLogger';
import { updateUserSettings } from '../settings/userSettings';
import { shell } from '../shell';
import { cliComesWithPackage, cliLauncherPath, cliLinkPath, inspectCliLink } from './cliPaths';
import { linkCommand, powerShellLines, shellWord, unlinkCommand } from './manualCommands';
import { adminErrorText, isAdminPromptCancelled, runWithAdminPrompt } from './runWithAdminPrompt';

const failed = (message: string, command?: string): CliCommandResult => ({
  success: false,
  message,
  ...(command && { command }),
});

const leftAlone = () =>
  failed(
    `${cliLinkPath()} is no link to Pelmor's command, so it was left as it is. Move it away, then try again.`,
  );

/** The prompt may stay open for long, and what is at the path by then is looked at again. */
const removeLink = () => `test -L ${shellWord(cliLinkPath())} && rm -f ${shellWord(cliLinkPath())}`;

export async function isCliInstalled(): Promise<boolean> {
  if (cliComesWithPackage()) return true;
  // Any failure means not installed: `where` exits with an error when it finds nothing, and
  // reading the link may throw.
  try {
    if (shell.app.platform !== 'win32') return inspectCliLink() === 'installed';
    await promisify(exec)('where pelmor.cmd', { windowsHide: true });
    return true;
  } catch {
    return false;
  }
}

/**
 * `link` is async, so even a synchronous throw inside it, as from `inspectCliLink`, arrives here
 * as a rejection and becomes a result.
 */
export const installCli = (): Promise<CliCommandResult> =>
  link().catch((failure) => failed(`Installation failed: ${messageOf(failure)}`));

export const uninstallCli = (): Promise<CliCommandResult> =>
  removeOwnLink().catch((failure) => failed(`Uninstallation failed: ${messageOf(failure)}`));

async function link(): Promise<CliCommandResult> {
  const [launcher, path] = [cliLauncherPath(), cliLinkPath()];
  if (!existsSync(launcher)) return failed(`CLI script not found at: ${launcher}`);
  if (shell.app.platform === 'win32') {
    return failed(
      `To install the CLI on Windows, add this folder to your PATH:\n${dirname(launcher)}\n\nOr run this command in PowerShell, then restart your terminal.`,
      powerShellLines().join('\n'),
    );
  }
  if (!existsSync(dirname(path))) return failed(`Target directory does not exist: ${dirname(path)}`);
  // Looked at before the prompt, so that nobody grants rights for a change that would be refused.
  const found = inspectCliLink();
  if (found === 'foreign') return leftAlone();
  // The launcher may belong to another user or lie on a read-only disk; the link can still be
  // made, so a failure here does not stop it.
  await chmod(launcher, 0o755).catch(() => {});

  // `ln -s` without `-f` fails if the path is taken, so an existing link of ours goes first.
  // Joined with `&&`, a failed `test -L` also stops the `ln`: if a plain file took the link's
  // place while the prompt was open, it stays.
  const steps = [
    ...(found === 'none' ? [] : [removeLink()]),
    `ln -s ${shellWord(launcher)} ${shellWord(path)}`,
  ];
  try {
    await runWithAdminPrompt(
      steps.join(' && '),
      'Pelmor wants to install the pelmor command so you can open projects from your terminal.',
    );
  } catch (failure) {
    const message = isAdminPromptCancelled(failure)
      ? 'Installation cancelled. To install it yourself, run this command in your terminal, then restart it.'
      : `Installation failed: ${adminErrorText(failure)}. Run this command in your terminal, then restart it.`;
    return failed(message, linkCommand());
  }
  // Reached only after the prompt succeeded, so a refused renewal keeps the older
  // `installedVersion`.
  await updateUserSettings({ cli: { installed: true, installedVersion: shell.app.version } });
  return { success: true, message: "CLI installed successfully! You can now use 'pelmor' in your terminal." };
}

async function removeOwnLink(): Promise<CliCommandResult> {
  if (shell.app.platform === 'win32') {
    return failed(
      `To uninstall the CLI on Windows, remove this path from your system PATH:\n${dirname(cliLauncherPath())}`,
    );
  }
  const found = inspectCliLink();
  if (found === 'foreign') return leftAlone();
  try {
    // Tried without a prompt first, which is enough where the user may write to the folder.
    if (found !== 'none') await unlink(cliLinkPath());
  } catch (refusal) {
    // Only missing rights can be cured by the prompt; other errors go to the catch in
    // `uninstallCli`.
    if (!['EACCES', 'EPERM'].includes((refusal as NodeJS.ErrnoException).code ?? '')) throw refusal;
    try {
      await runWithAdminPrompt(removeLink(), 'Pelmor wants to remove the pelmor command from your terminal.');
    } catch (failure) {
      const message = isAdminPromptCancelled(failure)
        ? 'Uninstallation cancelled. To remove it yourself, run this command in your terminal.'
        : `Uninstallation failed: ${adminErrorText(failure)}. Run this command in your terminal.`;
      return failed(message, unlinkCommand());
    }
  }
  // Also runs when no link was found, so the settings agree with a link that was removed by hand.
  await updateUserSettings({ cli: { installed: false, installedVersion: undefined } });
  const message = found === 'none' ? 'CLI is not currently installed.' : 'CLI uninstalled successfully.';
  return { success: true, message };
}
