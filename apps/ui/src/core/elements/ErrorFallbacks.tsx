import { productLinks } from '@pelmor/contract';
import { TriangleAlert } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button } from './Button';

interface FallbackProps {
  error: Error | null;
  /** The name of the plugin whose code failed. */
  plugin: string | undefined;
  copied: boolean;
  onCopy: () => Promise<void>;
  onReset: () => void;
  onReload: () => void;
}

function CopyErrorButton({ copied, onCopy }: Pick<FallbackProps, 'copied' | 'onCopy'>): ReactNode {
  const [refused, setRefused] = useState(false);
  const copy = () =>
    onCopy().then(
      () => setRefused(false),
      () => setRefused(true),
    );
  return (
    <Button onClick={copy}>{copied ? 'Copied!' : refused ? 'Clipboard not available' : 'Copy Error'}</Button>
  );
}

export function ApplicationErrorScreen({ error, copied, onCopy, onReload }: FallbackProps): ReactNode {
  return (
    <main className="flex h-full flex-col items-center overflow-auto bg-bg p-8 text-text" role="alert">
      <div className="my-auto flex w-full max-w-xl flex-col gap-4 select-text">
        <TriangleAlert className="text-icon-error" size={28} />
        <div>
          <h1 className="text-xl font-semibold">Application Error</h1>
          <p className="mt-1 text-text-muted">Something went wrong and the application couldn't recover.</p>
        </div>
        <section className="rounded border border-border bg-panel p-3">
          <h2 className="font-medium">Error Details</h2>
          <p className="mt-1 font-mono text-sm break-words text-status-error">
            {error?.message || 'Unknown error occurred'}
          </p>
          <details className="mt-2 text-sm text-text-muted">
            <summary>View stack trace</summary>
            <pre className="mt-2 max-h-60 overflow-auto font-mono text-xs whitespace-pre-wrap">
              {error?.stack || 'No stack trace available'}
            </pre>
          </details>
        </section>
        <div className="flex gap-2">
          <Button look="primary" onClick={onReload}>
            Reload Application
          </Button>
          <CopyErrorButton copied={copied} onCopy={onCopy} />
        </div>
        <section className="rounded border border-border bg-panel p-3 text-sm">
          <h2 className="font-medium text-ui">Report This Issue</h2>
          <p className="mt-1 text-text-muted">
            Help us improve by reporting this error on GitHub. Click "Copy Error" above, then create a new
            issue with the error details.
          </p>
          <a
            className="mt-2 inline-block text-accent"
            href={`${productLinks.issues}/new`}
            target="_blank"
            rel="noreferrer"
          >
            Report Issue ↗
          </a>
        </section>
      </div>
    </main>
  );
}

export function PluginErrorScreen({ error, plugin, copied, onCopy, onReset }: FallbackProps): ReactNode {
  return (
    <div className="flex h-full flex-col items-center justify-center gap-3 p-6 text-center" role="alert">
      <TriangleAlert className="text-icon-warning" size={22} />
      <h2 className="font-semibold">Plugin Error</h2>
      <p className="text-text-muted">
        {plugin ? `The plugin "${plugin}" caused an error` : 'A plugin caused an error'}
      </p>
      <p className="max-w-md font-mono text-sm break-words text-status-error select-text">
        {error?.message || 'Unknown plugin error'}
      </p>
      <p className="text-sm text-text-muted">
        Try disabling recently installed plugins in Settings → Extensions
      </p>
      <div className="flex gap-2">
        <Button look="primary" onClick={onReset}>
          Try Again
        </Button>
        <CopyErrorButton copied={copied} onCopy={onCopy} />
      </div>
    </div>
  );
}

export function ComponentErrorCard({ error, plugin, onReset }: FallbackProps): ReactNode {
  return (
    <div className="m-3 flex gap-3 rounded border border-border bg-panel p-3" role="alert">
      <TriangleAlert className="mt-0.5 shrink-0 text-icon-warning" size={16} />
      <div className="min-w-0">
        <h2 className="font-medium">Component Error</h2>
        <p className="text-text-muted">
          {plugin ? `A part of the plugin "${plugin}" failed to render` : 'This component failed to render'}
        </p>
        <p className="mt-1 font-mono text-sm break-words text-status-error select-text">
          {error?.message || 'Unknown error'}
        </p>
        <Button className="mt-2" onClick={onReset}>
          Try again
        </Button>
      </div>
    </div>
  );
}
