/*
 * Switches the terminal's Nerd Font on and off, and installs or uninstalls it through the bridge.
 * Switching it on without an installed font starts the download; otherwise the switch saves a
 * setting and leaves the font alone. The mutation supplies the progress, the disabled state and
 * the error text.
 */
import { useMutation } from '@tanstack/react-query';
import { LoaderCircle } from 'lucide-react';
import type { ReactNode } from 'react';
import { bridge } from '../../bridge';
import { Button } from '../../elements/Button';
import { saveSettingsNow, showSaveFailure } from '../../settings/settingsStore';
import { type RowProps, SettingsError, SettingsRow, ToggleSwitch } from '../atoms';

/**
 * Throws on failure, which is how the message reaches the row's `error`, and the settings then
 * stay as they were.
 */
async function changeFont(action: 'install' | 'uninstall'): Promise<void> {
  const { success, error } = await bridge.fonts[action]();
  const isInstall = action === 'install';
  if (!success)
    throw new Error(error || (isInstall ? 'Failed to download font' : 'Failed to uninstall font'));
  // Both flags change together, so an uninstalled font is not left switched on.
  await saveSettingsNow({ terminal: { use_nerd_font: isInstall, nerd_font_installed: isInstall } });
}

export function NerdFontRow({ settings: { terminal }, ...texts }: RowProps): ReactNode {
  // `variables` is the argument of the latest `mutate` call and tells a download from an
  // uninstall.
  const { mutate, isPending, variables: action, error } = useMutation({ mutationFn: changeFont });
  const isDownloading = isPending && action === 'install';
  const isInstalled = terminal?.nerd_font_installed === true && !isDownloading;
  const toggleNerdFont = (use_nerd_font: boolean) => {
    // The plain save runs outside the mutation and so needs its own failure handler.
    if (use_nerd_font && !isInstalled) mutate('install');
    else saveSettingsNow({ terminal: { use_nerd_font } }).catch(showSaveFailure);
  };
  return (
    <SettingsRow
      {...texts}
      isInstalled={isInstalled}
      control={
        <ToggleSwitch
          checked={terminal?.use_nerd_font === true}
          disabled={isPending}
          onChange={toggleNerdFont}
        />
      }
    >
      {isDownloading && (
        <p role="status" className="flex items-center gap-2 text-sm text-text-muted">
          <LoaderCircle size={14} className="animate-spin text-accent" /> Downloading font (~112MB)…
        </p>
      )}
      {error && <SettingsError>Error: {error.message || 'Unknown error'}</SettingsError>}
      {isInstalled && (
        <Button className="self-start text-error" disabled={isPending} onClick={() => mutate('uninstall')}>
          Uninstall Font
        </Button>
      )}
    </SettingsRow>
  );
}
