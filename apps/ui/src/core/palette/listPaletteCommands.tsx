/*
 * Builds the command palette's rows from our commands, the plugins' help and the plugins'
 * commands. The first two become rows that close the palette before they run, while plugin
 * commands are handed on as they are. Conditions are asked at the time of the call.
 */
import type { PluginCommand } from '@pelmor/sdk/ui';
import { CircleHelp } from 'lucide-react';
import { usePluginStore } from '../../plugins/usePluginStore';
import type { Command } from '../commands/command';
import { commands } from '../commands/commands';
import { shortcutLabel } from '../commands/keyboardShortcuts';
import { runCommand } from '../commands/runCommand';
import { useHelpStore } from '../elements/HelpModal';
import { closeOverlay } from '../elements/lateOverlay';
import { setQuery } from './usePaletteStore';

/** Names of commands; those that aren't named here follow. */
const ORDER = [
  'create-pelmor-file',
  'create-any-file',
  'create-folder',
  'new-terminal',
  'open-settings',
  'toggle-sidebar-tabs-position',
  'project-setup',
  'getting-started',
  'show-tips',
  'prettify-json',
  'prettify-xml',
  'prettify-html',
  'help-runtime-variables',
];

/**
 * Gives 3 for new-terminal and 13 for a command that isn't named. The sort is stable, so those
 * with 13 keep their order among themselves.
 */
const placeOf = ({ name }: Command): number => (ORDER.includes(name) ? ORDER.indexOf(name) : ORDER.length);

const closingRow = (command: Command): PluginCommand => ({
  id: command.name,
  label: command.label,
  description: command.description,
  icon: command.icon,
  shortcut: command.shortcut && shortcutLabel(command.shortcut),
  action: () => {
    // Has to come before the command runs: one that opens an overlay itself, such as those that
    // create files, would otherwise see it closed again.
    closeOverlay();
    // It would filter the files that the next Quick Open lists.
    setQuery('');
    return runCommand(command);
  },
});

/** Our own commands, the plugins' help, then the plugins' commands, which leave the palette open. */
export function listPaletteCommands(): PluginCommand[] {
  const { helpCommands, pluginCommands } = usePluginStore.getState();
  // The filter gives a new array, so the sort doesn't reorder the shared one. A command without a
  // condition stays, as undefined isn't false.
  const own = commands
    .filter(({ description, condition }) => description && condition?.() !== false)
    .sort((one, other) => placeOf(one) - placeOf(other));
  const help = helpCommands.map(
    ({ id, label, description, component: Help }): Command => ({
      name: id,
      label: `Help: ${label}`,
      description: description ?? `Learn about ${label}`,
      icon: CircleHelp,
      action: () => useHelpStore.getState().showHelp(label, <Help />),
    }),
  );
  return [...[...own, ...help].map(closingRow), ...pluginCommands.filter(({ when }) => when?.() ?? true)];
}
