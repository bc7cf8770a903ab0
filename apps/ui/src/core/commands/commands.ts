import type { Command } from './command';
import { runCommand } from './runCommand';

/** Every command that the features handed in; keys, menus and the command palette read this one list. */
export const commands: Command[] = [];

export const commandNamed = (name: string): Command | undefined =>
  commands.find((command) => command.name === name);

export function runNamed(name: string): void {
  const command = commandNamed(name);
  if (command) void runCommand(command);
}
