import type { maskerOf, ReportEntry } from '@pelmor/sdk';
import type { PageResponse } from '@pelmor/sdk/ui';
import { readResults } from '../response/buildResponseDocument';
import type { Connection } from './Connection';

type Results = Pick<PageResponse, 'metadata' | 'error'>;

/** The status that the command line has for a connection that it tried. */
const statusOf = ({ wsId }: PageResponse): [number, string] =>
  wsId ? [101, 'Switching Protocols'] : [200, 'Connected'];

/** Lists the failures of plugins at once, and the assertions and scripts when the connection stands. */
export function reportChecks(
  connection: Connection,
  response: PageResponse,
  { text: hide }: ReturnType<typeof maskerOf>,
): void {
  let count = 0;
  const report = ({ metadata, error }: Results) => {
    const all = Array.isArray(metadata?.reportEntries) ? metadata.reportEntries : [];
    const results = readResults({ metadata: { reportEntries: all.slice(count) }, error }, hide);
    count = all.length;
    for (const entry of Object.values(results).flat())
      connection.report(entry.passed !== false, textOf(entry));
  };
  report(response);
  connection.onceOpen = () =>
    response
      .checkConnected?.(...statusOf(response))
      .then(report, ({ message }) => report({ error: message }));
}

function textOf({ type, passed, message, operator, actual }: ReportEntry): string {
  if (type !== 'assertion') return message;
  if (passed) return `Passed: ${message}`;
  return `Failed: ${message}${operator ? `. Actual: ${actual ?? 'no value'}` : ''}`;
}
