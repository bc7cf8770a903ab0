import { chooseEnvironment, networkFailurePrefix, shorten } from '@pelmor/engine';
import { LoaderCircle, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { shortcutLabel } from '../../commands/keyboardShortcuts';
import { Button } from '../../elements/Button';
import { environmentPicker } from '../../environment/picker/EnvironmentButton';
import { CANCELLED } from '../run/errors';
import { useRunStore } from '../stores/useRunStore';

export const Dot = ({ color }: { color: string }): ReactNode => (
  <span className={`size-2 shrink-0 rounded-full ${color}`} />
);

interface OfTab {
  tabId: string | undefined;
}

function AwaitedText({ tabId = '' }: OfTab): ReactNode {
  const plugin = useRunStore((runs) => runs[tabId]?.awaitedPlugin);
  return plugin ? `Waiting for the plugin "${plugin}"...` : 'Executing request...';
}

export const Executing = (tab: OfTab): ReactNode => (
  <div className="m-auto flex flex-col items-center gap-3 text-text-muted">
    <LoaderCircle size={20} className="animate-spin text-accent" />
    <AwaitedText {...tab} />
  </div>
);

/** On a card, in place of the last response's status, which no longer holds. */
export const ExecutingAnew = (tab: OfTab): ReactNode => (
  <span className="flex min-w-0 items-center gap-2 text-text-muted">
    <LoaderCircle size={14} className="shrink-0 animate-spin text-accent" />
    <span className="truncate">
      <AwaitedText {...tab} />
    </span>
  </span>
);

export const EmptyHint = (): ReactNode => (
  <p className="m-auto max-w-64 text-center leading-6 text-text-muted">
    Press{' '}
    <kbd className="mx-0.5 rounded-sm border border-border bg-surface px-1 py-0.5 font-sans text-xs text-text">
      {shortcutLabel('SendRequest')}
    </kbd>{' '}
    to execute a request and see the response here.
  </p>
);

/** A request that the user stopped hasn't failed. */
export const failureState = (error: string | null, failed: string) =>
  error === CANCELLED ? { color: 'bg-text-muted', text: 'Stopped' } : { color: 'bg-error', text: failed };

export const Failure = ({ error }: { error: string }): ReactNode =>
  error === CANCELLED ? (
    <p className="text-text-muted">{error}</p>
  ) : (
    <div role="alert">
      <h2 className="flex items-center gap-2 font-semibold">
        <TriangleAlert size={14} className="shrink-0 text-error" />
        Unable to Complete Request
      </h2>
      <p className="mt-3 font-mono leading-5 wrap-anywhere whitespace-pre-wrap text-error select-text">
        {shorten(error)}
      </p>
      {error.includes(chooseEnvironment) && (
        <Button look="secondary" className="mt-3" onClick={environmentPicker.open}>
          Select Environment
        </Button>
      )}
    </div>
  );

export const ErrorScreen = ({ error, protocol }: { error: string; protocol: unknown }): ReactNode =>
  error === CANCELLED ? (
    <div className="m-auto">
      <Failure error={error} />
    </div>
  ) : (
    <div className="m-auto w-full max-w-xl rounded-md border border-border bg-panel p-4">
      <Failure error={error} />
      {error.startsWith(networkFailurePrefix) && <NetworkTips protocol={protocol} />}
    </div>
  );

const NetworkTips = ({ protocol }: { protocol: unknown }) => (
  <>
    <h3 className="mt-3 border-t border-border-subtle pt-3 text-sm font-medium">Troubleshooting tips:</h3>
    <ul className="mt-1 list-disc pl-4 text-sm leading-5 text-text-muted">
      <li>Verify the URL is correct and accessible</li>
      <li>Check your network connection</li>
      {protocol !== 'grpc' && protocol !== 'wss' && (
        <li>Ensure the HTTP method is appropriate for the endpoint</li>
      )}
      <li>Review headers and authentication settings</li>
    </ul>
  </>
);
