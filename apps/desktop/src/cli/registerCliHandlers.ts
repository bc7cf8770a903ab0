/*
 * Connects the page's CLI channels to the functions that do the work; only the instructions need
 * the calling window, as the parent of their dialog.
 */
import { cliChannels } from '@pelmor/contract';
import { registerChannels } from '../ipc/registerChannels';
import { cliComesWithPackage } from './cliPaths';
import { installCli, isCliInstalled, uninstallCli } from './installCli';
import { showCliInstructions } from './showCliInstructions';

export function registerCliHandlers(): void {
  registerChannels(cliChannels, {
    'cli:isInstalled': isCliInstalled,
    'cli:comesWithPackage': cliComesWithPackage,
    'cli:install': installCli,
    'cli:uninstall': uninstallCli,
    'cli:showInstructions': ({ window }) => showCliInstructions(window),
  });
}
