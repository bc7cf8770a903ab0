/*
 * Offers the themes in a drop-down and a button that syncs them. Choosing a theme just saves its
 * id. A sync runs through the bridge, applies the last theme again and then reloads the list.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { bridge } from '../../bridge';
import { cacheKeys } from '../../cache/cacheKeys';
import { IconButton } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { saveSettings } from '../../settings/settingsStore';
import { applyTheme, lastTheme, loadThemeList } from '../../theme/applyTheme';
import { type RowProps, SettingsError, SettingsRow } from '../atoms';
import { Choice } from './Choice';

async function syncThemes(): Promise<void> {
  const { success, error } = await bridge.themes.sync();
  // A failed sync stops here, so neither the theme is applied again nor the list reloaded.
  if (!success) throw new Error(error || 'Failed to sync themes');
  await applyTheme(lastTheme());
}

export function ThemeRow({ settings, ...texts }: RowProps): ReactNode {
  // The list is empty until it has loaded. It is not polled, so a sync has to refetch it.
  const { data: themes = [], refetch } = useQuery({
    queryKey: cacheKeys.themes(),
    queryFn: loadThemeList,
    refetchInterval: false,
  });
  // Returning the refetch keeps `isPending` true until the new list is there, so the button spins
  // and stays disabled that long.
  const {
    mutate: sync,
    isPending,
    error,
  } = useMutation({ mutationFn: syncThemes, onSuccess: () => refetch() });
  return (
    <SettingsRow
      {...texts}
      control={
        <>
          <IconButton label="Sync themes" title="Sync themes" disabled={isPending} onClick={() => sync()}>
            <RefreshCw size={14} className={classes(isPending && 'animate-spin')} />
          </IconButton>
          <Choice
            value={settings.appearance.theme}
            options={themes.map(({ id, name }) => [id, name] as const)}
            onChange={(theme) => saveSettings({ appearance: { theme } })}
          />
        </>
      }
    >
      {error && <SettingsError>Error syncing themes: {error.message || 'Unknown error'}</SettingsError>}
    </SettingsRow>
  );
}
