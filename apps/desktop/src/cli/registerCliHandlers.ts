import { cliChannels } from '@pelmor/contract';
import { registerChannels } from '../ipc/registerChannels';
import { installCli, isCliInstalled, uninstallCli } from './installCli';
import { showCliInstructions } from './showCliInstructions';

export function registerCliHandlers(): void {
  registerChannels(cliChannels, {
    'cli:isInstalled': isCliInstalled,
    'cli:install': installCli,
    'cli:uninstall': uninstallCli,
    'cli:showInstructions': ({ window }) => showCliInstructions(window),
  });
}
