/*
 * Draws the settings row that installs or uninstalls the command line tool. A click runs a
 * mutation that calls the bridge, records a success in the settings and then has the status read
 * again. That status decides which button is offered, and the outcome's message appears below the
 * row.
 */
import { type CliCommandResult, messageOf } from '@pelmor/contract';
import { useMutation } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { bridge } from '../../bridge';
import { Button } from '../../elements/Button';
import { showFailure } from '../../elements/showFailure';
import { useCoreEvent } from '../../events/useCoreEvent';
import { saveSettingsNow, showSaveFailure } from '../../settings/settingsStore';
import { useCliStatus } from '../../settings/useCliStatus';
import { type RowProps, SettingsRow } from '../atoms';
import { CommandResultNotice } from './CommandResultNotice';

/**
 * Failures come back as a result with `success: false` and not as a rejection, so `onSuccess` runs
 * after a failed attempt too.
 */
async function setInstalled(installed: boolean): Promise<CliCommandResult> {
  try {
    const result = await (installed ? bridge.cli.install() : bridge.cli.uninstall());
    // Recorded only once the command has worked. An error in saving is handled apart, so it
    // doesn't turn the result into a failed installation.
    if (result.success) await saveSettingsNow({ cli: { installed } }).catch(showSaveFailure);
    else result.message ||= installed ? 'Installation failed' : 'Uninstallation failed';
    return result;
  } catch (failure) {
    return { success: false, message: messageOf(failure) || 'Unknown error' };
  }
}

export function CommandLineRow({ title, description }: RowProps): ReactNode {
  const { data: status, refetch } = useCliStatus();
  const { isInstalled, comesWithPackage } = status ?? {};
  // Keeps the button right when the settings change by another way than this row.
  useCoreEvent('settings:changed', () => void refetch());
  // The promise of `refetch` is returned, so the mutation stays pending until the new status is in
  // and the old button doesn't flash up in between.
  const {
    mutate,
    isPending,
    variables: installs,
    data: result,
  } = useMutation({ mutationFn: setInstalled, onSuccess: () => refetch() });
  // While a call runs, its own direction counts and not the status, which may be read anew
  // meanwhile. During an installation `installs` is true, so "Installing…" stays even if the
  // status already says installed.
  const offersUninstall = isPending ? !installs : isInstalled;
  const control = offersUninstall ? (
    <Button className="text-error" disabled={isPending} onClick={() => mutate(false)}>
      {isPending ? 'Uninstalling…' : 'Uninstall'}
    </Button>
  ) : (
    <>
      <Button look="secondary" disabled={isPending} onClick={() => mutate(true)}>
        {isPending ? 'Installing…' : 'Install'}
      </Button>
      <Button
        onClick={() =>
          bridge.cli.showInstructions().catch(showFailure('The instructions could not be shown'))
        }
      >
        Instructions
      </Button>
    </>
  );
  // A tool that comes with the package gets no buttons. Until the status is known, Install is
  // offered.
  return (
    <SettingsRow
      title={title}
      description={description}
      isInstalled={isInstalled}
      control={!comesWithPackage && control}
    >
      {result?.message && <CommandResultNotice {...result} message={result.message} />}
    </SettingsRow>
  );
}
