import { toast } from 'sonner';
import { markGettingStartedStep } from '../getting-started/useGettingStartedStore';

export const RUNNER_COMMANDS = { ci: 'pelmor run ./ --bail', mcp: 'pelmor agent' };

export async function copyRunnerCommand(command: string, successText: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(command);
  } catch {
    return void toast.error("Couldn't copy to the clipboard");
  }
  toast.success(successText);
  markGettingStartedStep('outside');
}
