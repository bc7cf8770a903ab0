import { dirname } from 'node:path';
import type { ShellWindow } from '@pelmor/shell';
import { shell } from '../shell';
import { cliComesWithPackage, cliLauncherPath } from './cliPaths';
import { linkCommand, powerShellLines } from './manualCommands';

export async function showCliInstructions(window: ShellWindow | null): Promise<void> {
  const steps =
    shell.app.platform === 'win32'
      ? [
          'Add this path to your system PATH:',
          `  ${dirname(cliLauncherPath())}`,
          '',
          'Or run this in PowerShell (as Administrator):',
          ...powerShellLines().map((line) => `  ${line}`),
        ]
      : ['Run this command:', `  ${linkCommand()}`];
  const detail = cliComesWithPackage()
    ? ["The 'pelmor' command came with Pelmor's package. Try it in your terminal:"]
    : [
        "To use the 'pelmor' command in your terminal:",
        '',
        ...steps,
        '',
        'Then restart your terminal and try:',
      ];
  await shell.dialogs.message(window, {
    type: 'info',
    title: 'Install Pelmor CLI',
    message: 'CLI Installation Instructions',
    buttons: ['OK'],
    detail: [...detail, '  pelmor --help'].join('\n'),
  });
}
