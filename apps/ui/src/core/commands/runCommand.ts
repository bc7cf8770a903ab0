import { messageOf } from '@pelmor/contract';
import { toast } from 'sonner';
import type { Command } from './command';

/** Runs a command that can run now; why it failed is told, whoever started it. */
export async function runCommand(command: Command): Promise<void> {
  if (command.condition?.() === false) return;
  const id = `failed-${command.name}`;
  try {
    await command.action();
    toast.dismiss(id);
  } catch (failure) {
    toast.error(`${command.label} failed`, {
      id,
      description: messageOf(failure),
    });
  }
}
