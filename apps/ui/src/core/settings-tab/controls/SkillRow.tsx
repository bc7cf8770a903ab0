/*
 * Shows a switch that installs or removes the skill of one agent through the bridge. The switch
 * follows the stored setting, not the click, and is disabled while a change is running.
 */
import { useMutation } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { bridge } from '../../bridge';
import { type RowProps, SettingsError, SettingsRow, ToggleSwitch } from '../atoms';

/** The core stores the setting once the skill is written or removed. */
export function SkillRow({ agent, settings, ...texts }: RowProps & { agent: 'claude' | 'codex' }): ReactNode {
  const { mutate, isPending, error } = useMutation({
    mutationFn: async (enabled: boolean) => {
      const { success, message } =
        await bridge.skills[agent === 'claude' ? 'setClaude' : 'setCodex'](enabled);
      // The bridge reports failure as a result, and throwing turns it into the mutation's `error`,
      // shown below the row.
      if (!success)
        throw new Error(message || `The skill could not be ${enabled ? 'installed' : 'removed'}.`);
    },
  });
  return (
    <SettingsRow
      {...texts}
      control={
        <ToggleSwitch checked={settings.skills?.[agent] === true} disabled={isPending} onChange={mutate} />
      }
    >
      {error && <SettingsError>Error: {error.message}</SettingsError>}
    </SettingsRow>
  );
}
