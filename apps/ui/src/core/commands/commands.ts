import { windowCommands } from '../layout/windowCommands';
import { sidebarCommands } from '../sidebar/sidebarCommands';
import { tabCommands } from '../tabs/tabCommands';
import type { Command } from './command';
import { runCommand } from './runCommand';

/** Every command of the window; keys, menus and the command palette read this one list. */
export const commands: Command[] = [...windowCommands, ...tabCommands, ...sidebarCommands];

export const commandNamed = (name: string): Command | undefined =>
  commands.find((command) => command.name === name);

export function runNamed(name: string): void {
  const command = commandNamed(name);
  if (command) void runCommand(command);
}
