/*
 * Shows a dialog that explains how to get the `pelmor` command by hand. The text depends on the
 * platform and on whether a package already brought the command, and its commands come from
 * `manualCommands.ts`, as do those offered after a failed installation.
 */
import { dirname } from 'node:path';
import type { ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { cliComesWithPackage, cliLauncherPath } from './cliPaths';
import { linkCommand, powerShellLines, shellWord } from './manualCommands';

function instructions(): string[] {
  // Must come before the other cases: a packaged Linux build would otherwise be told to make a
  // link it does not need.
  if (cliComesWithPackage())
    return ["The 'pelmor' command came with Pelmor's package. Try it in your terminal:", '  pelmor --help'];
  const start = ["To use the 'pelmor' command in your terminal:", ''];
  const end = ['', 'Then restart your terminal and try:', '  pelmor --help'];
  if (shell.app.platform === 'win32')
    return [
      ...start,
      'Add this path to your system PATH:',
      `  ${dirname(cliLauncherPath())}`,
      '',
      'Or run this in PowerShell (as Administrator):',
      ...powerShellLines().map((line) => `  ${line}`),
      ...end,
    ];
  return [
    ...start,
    'Run this command:',
    `  ${linkCommand()}`,
    ...end,
    '',
    "Without administrator rights, write this in place of 'pelmor':",
    `  ${shellWord(cliLauncherPath())}`,
  ];
}

export async function showCliInstructions(window: ShellWindow | null): Promise<void> {
  await shell.dialogs.message(window, {
    type: 'info',
    title: 'Install Pelmor CLI',
    message: 'CLI Installation Instructions',
    buttons: ['OK'],
    detail: instructions().join('\n'),
  });
}
