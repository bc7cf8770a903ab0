/*
 * Shows the app version as a button that checks for updates, and gives way to the updater's
 * progress while there is some to tell. Progress is pushed over the bridge into local state, while
 * the version comes from a query and the check is a mutation.
 */
import type { UpdateProgress, UpdaterState } from '@pelmor/contract';
import { useMutation, useQuery } from '@tanstack/react-query';
import { Download } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { bridge } from '../bridge';
import { showFailure } from '../elements/showFailure';
import { versionQuery } from '../layout/AppLayout';
import { StatusButton } from '../layout/StatusButton';
import { checkForUpdates } from '../layout/windowCommands';

/**
 * A missing count is taken as 0 and reads "0.0"; 1,572,864 bytes read "1.5".
 */
const megabytes = (bytes = 0) => (bytes / 1024 / 1024).toFixed(1);

/**
 * Partial on purpose of the type: a state without a row here, such as idle, falls back to the
 * version button. A tip is a function because the download's text depends on the latest progress.
 */
const UPDATE_STATES: {
  [State in UpdaterState]?: { text: string; tip: (progress: UpdateProgress) => ReactNode };
} = {
  checking: { text: 'Checking...', tip: () => 'Checking for updates...' },
  downloading: {
    text: 'Downloading...',
    tip: ({ transferred, total, bytesPerSecond }) => (
      <>
        <p>{`Downloaded : ${megabytes(transferred)} MB / ${megabytes(total)} MB`}</p>
        <p>{`Speed : ${megabytes(bytesPerSecond)} MB/s`}</p>
      </>
    ),
  },
  ready: { text: 'Downloaded', tip: () => 'Update downloaded and ready to install' },
  installing: { text: 'Installing...', tip: () => 'Installing update...' },
};

/** The version, or what the updater is doing. */
export function VersionButton(): ReactNode {
  const { data: version = '' } = useQuery({ ...versionQuery, refetchInterval: false });
  const [progress, setProgress] = useState<UpdateProgress>({ status: 'idle' });
  // React keeps what onUpdateProgress returns as the cleanup of this effect, and the empty list
  // makes it subscribe once per mount.
  useEffect(() => bridge.onUpdateProgress(setProgress), []);
  const { mutate: check, isPending } = useMutation({
    mutationFn: checkForUpdates,
    onError: showFailure('Failed to check for updates'),
  });

  const state = UPDATE_STATES[progress.status];
  // The button for a running update has no click handler, so no second check can be started from
  // it. The version button covers the time between the click and the first progress with
  // isPending, which shows the same "Checking..." text.
  return state ? (
    <StatusButton
      tip={state.tip(progress)}
      icon={<Download size={13} className="animate-pulse text-accent" />}
    >
      <span className={progress.status === 'ready' ? undefined : 'animate-pulse'}>{state.text}</span>
    </StatusButton>
  ) : (
    <StatusButton tip="Click to check for updates" isBusy={isPending} onClick={() => check()}>
      {isPending ? 'Checking...' : `v${version}`}
    </StatusButton>
  );
}
