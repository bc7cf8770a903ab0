/*
 * Turns the commands that plugins register, whose fields may hold anything at run time, into a
 * uniform shape, or into undefined when an essential part is missing. Both exported functions take
 * id, label and description from `headOf`, then check their own essential: a function to run, or a
 * component to show.
 */
import type { CommandInput, HelpCommand, HelpCommandInput, PluginCommand } from '@pelmor/sdk/ui';
import { showFailure } from '../../../core/elements/showFailure';
import { isPluginComponent, resolvePluginIcon } from './pluginComponents';

/**
 * An empty string counts as absent, so a `??` chain moves on to its next candidate.
 */
const textOf = (value: unknown) => (typeof value === 'string' && value !== '' ? value : undefined);

function headOf(command: CommandInput | null, pluginId: string, index: number) {
  const label = textOf(command?.label) ?? textOf(command?.name) ?? textOf(command?.title);
  if (!command || !label) return undefined;
  // For plugin `notes` at index 2, the id `open` gives `notes:open`, and a missing or non-string
  // id gives `notes:2`.
  return {
    id: `${pluginId}:${textOf(command.id) ?? index}`,
    label,
    description: textOf(command.description),
  };
}

/** Undefined for a command without a label or an action. What the plugin throws never reaches the palette. */
export function normalizePluginCommand(
  command: CommandInput,
  pluginId: string,
  index: number,
): PluginCommand | undefined {
  const head = headOf(command, pluginId, index);
  if (!head) return undefined;
  const { when, action, callback } = command;
  const run = typeof action === 'function' ? action : callback;
  if (typeof run !== 'function') return undefined;
  const subject = `[plugin:${pluginId}] command "${head.label}"`;
  return {
    ...head,
    shortcut: textOf(command.shortcut),
    icon: resolvePluginIcon(command.icon),
    ...(typeof when === 'function' && {
      when() {
        try {
          return Boolean(when.call(command));
        } catch (failure) {
          console.error(`${subject} when() threw`, failure);
          return false;
        }
      },
    }),
    async action() {
      try {
        // `await` brings a rejected promise to the `catch` as well, and `call` keeps `this`
        // pointing at the plugin's own object.
        await run.call(command);
      } catch (failure) {
        console.error(`${subject} failed`, failure);
        showFailure(`${head.label} failed`)(failure);
      }
    },
  };
}

export function normalizeHelpCommand(
  command: HelpCommandInput,
  pluginId: string,
  index: number,
): HelpCommand | undefined {
  const head = headOf(command, pluginId, index);
  return head && isPluginComponent(command.component) ? { ...head, component: command.component } : undefined;
}
