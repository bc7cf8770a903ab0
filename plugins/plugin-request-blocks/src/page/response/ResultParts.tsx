import type { ReportEntry } from '@pelmor/sdk';
import type { ReactNodeViewProps } from '@tiptap/react';
import { Check, Terminal, TriangleAlert, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { Fold } from './Fold';

/** A script may make tests in a loop, and thousands of rows would hold up the window. */
const MOST_ROWS = 1000;

function Results({ view, title }: { view: ReactNodeViewProps; title: string }): ReactNode {
  const entries: ReportEntry[] = Array.isArray(view.node.attrs.entries) ? view.node.attrs.entries : [];
  const tests = entries.filter(({ type }) => type === 'assertion');
  const passed = tests.filter((entry) => entry.passed).length;
  const hasFailure = entries.some((entry) => entry.passed === false);
  const byFailure = (one: ReportEntry, other: ReportEntry) =>
    Number(one.passed !== false) - Number(other.passed !== false);
  const rows = entries.length > MOST_ROWS ? entries.toSorted(byFailure).slice(0, MOST_ROWS) : entries;
  const lines = `${entries.length} ${entries.length === 1 ? 'line' : 'lines'}`;
  // A script may fail with all its tests passed.
  const failed = hasFailure && passed === tests.length;
  const summary = failed ? 'Failed' : tests.length > 0 ? `${passed} of ${tests.length} passed` : lines;
  return (
    <Fold
      view={view}
      title={title}
      summary={<span className={hasFailure ? 'text-error' : undefined}>{summary}</span>}
    >
      {rows.map((entry, index) => (
        <ResultRow key={index} {...entry} />
      ))}
      {rows.length < entries.length && (
        <ResultRow type="log" message={`${entries.length - rows.length} more`} />
      )}
    </Fold>
  );
}

/** The message of an assertion names what was expected. */
export const CapturesPart = (view: ReactNodeViewProps): ReactNode => {
  const entries: ReportEntry[] = Array.isArray(view.node.attrs.entries) ? view.node.attrs.entries : [];
  return (
    <Fold
      view={view}
      title="Captures"
      summary={<span className="text-warning">{entries.length} found nothing</span>}
    >
      {entries.map(({ message }, index) => (
        <p key={index} className="px-3 py-1 font-mono wrap-anywhere">
          {message}
        </p>
      ))}
    </Fold>
  );
};

function ResultRow({ type, passed, message, actual, expected, operator }: ReportEntry): ReactNode {
  const [Icon, color, label] =
    type === 'warning'
      ? [TriangleAlert, 'text-warning', 'Warning']
      : passed === undefined
        ? [Terminal, 'text-text-muted', 'Log']
        : passed
          ? [Check, 'text-success', 'Passed']
          : [X, 'text-error', 'Failed'];
  const wasCompared = passed === false && operator && expected !== undefined;
  return (
    <div className={`flex min-h-7 gap-1.5 py-1 pr-3 pl-2 ${passed === false ? 'bg-test-failed-bg' : ''}`}>
      <Icon size={14} role="img" aria-label={label} className={`mt-[3px] shrink-0 ${color}`} />
      <div className="flex min-w-0 flex-1 flex-wrap items-baseline justify-between gap-x-3 wrap-anywhere whitespace-pre-wrap">
        <span className="font-mono">{message}</span>
        {wasCompared && (
          <span className="text-sm text-error">
            Actual: {actual === undefined ? 'no value' : String(actual) || '""'}
          </span>
        )}
      </div>
    </div>
  );
}

export const AssertionsPart = (view: ReactNodeViewProps): ReactNode => (
  <Results view={view} title="Assertions" />
);
export const ScriptResultsPart = (view: ReactNodeViewProps): ReactNode => (
  <Results view={view} title="Scripts" />
);
