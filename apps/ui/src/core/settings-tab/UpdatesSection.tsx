/*
 * Shows the current version, the progress of an update and the updater's log. Version and log come
 * from queries without polling, while progress is pushed over the bridge and kept in local state.
 * Progress events also drive the log: those that don't report transferred bytes cause it to be
 * read again.
 */
import type { UpdateProgress } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import { Check, Copy, RefreshCw } from 'lucide-react';
import { memo, type ReactNode, useEffect, useState } from 'react';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { IconButton } from '../elements/Button';
import { classes } from '../elements/classes';
import { useCopied } from '../helpers/useCopied';
import { versionQuery } from '../layout/AppLayout';
import { SettingsCaption, SettingsCard, SettingsRow } from './atoms';

/**
 * Gives '' for a state with nothing to tell, including a download whose percentage isn't known
 * yet. A `percent` of 41.6 reads as 42%.
 */
function statusText({ status, percent }: UpdateProgress): string {
  if (status === 'downloading' && typeof percent === 'number') return `Downloading… ${Math.round(percent)}%`;
  if (status === 'installing') return 'Installing…';
  return status === 'ready' ? 'Ready to install' : '';
}

export const UpdatesSection = memo(function UpdatesSection(): ReactNode {
  // The override stands after the spread, so it wins over an interval that `versionQuery` may
  // bring along.
  const { data: version } = useQuery({ ...versionQuery, refetchInterval: false });
  const {
    data: log = '',
    isFetching,
    refetch,
  } = useQuery({
    queryKey: cacheKeys.updaterLog(),
    // A failed read counts as an empty log, so the hint for an empty log shows instead of an
    // error.
    queryFn: () => bridge.readUpdaterLog().catch(() => ''),
    refetchInterval: false,
  });
  // Starts as idle at each mount, so a status shows again only with the next event.
  const [progress, setProgress] = useState<UpdateProgress>({ status: 'idle' });
  const { isCopied, copy } = useCopied();
  // What the subscription returns becomes the effect's cleanup. `refetch` keeps its identity
  // between renders, so the subscription isn't renewed with each progress event.
  useEffect(
    () =>
      bridge.onUpdateProgress((received) => {
        // Set for each event, also for those that leave the log alone, so that the percentage
        // keeps moving.
        setProgress(received);
        // Every piece of a download is reported, and none of them is logged.
        if (received.transferred === undefined) void refetch();
      }),
    [refetch],
  );
  // `log` is '' until it has been read, which disables Copy and shows the hint in muted text.
  return (
    <>
      <SettingsCard>
        <SettingsRow
          title="Current version"
          description={version ? `v${version}` : '—'}
          control={
            <span role="status" className="text-sm text-accent">
              {statusText(progress)}
            </span>
          }
        />
      </SettingsCard>
      <SettingsCaption
        actions={
          <>
            <IconButton
              label="Refresh log"
              title="Refresh log"
              disabled={isFetching}
              onClick={() => refetch()}
            >
              <RefreshCw size={14} className={classes(isFetching && 'animate-spin')} />
            </IconButton>
            <IconButton label="Copy log" title="Copy log" disabled={!log} onClick={() => copy(log)}>
              {isCopied ? <Check size={14} className="text-success" /> : <Copy size={14} />}
            </IconButton>
          </>
        }
      >
        Updater log
      </SettingsCaption>
      <div
        className={classes(
          'max-h-56 overflow-y-auto rounded-md border border-border-subtle bg-code-bg px-3.5 py-2.5 text-sm whitespace-pre-wrap wrap-anywhere',
          log ? 'font-mono select-text' : 'text-text-muted',
        )}
      >
        {log || 'No log entries yet. Log is cleared at the start of each update check.'}
      </div>
    </>
  );
});
