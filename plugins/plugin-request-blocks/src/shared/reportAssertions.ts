import type { PelmBlock, ReportEntry, ResponseState } from '@pelmor/sdk';
import { checks } from './assertionOperators';
import { checkAssertions, type Fill } from './checkAssertions';

/** Checks a section's assertions and puts their entries, and whether they asked for its status, into the response. */
export function reportAssertions(section: PelmBlock, response: ResponseState, fill?: Fill): void {
  const entries = checkAssertions(section, response, fill);
  if (entries.length === 0) return;
  response.metadata ??= {};
  response.metadata.isStatusExpected = entries.some(asksForStatus);
  const earlier = response.metadata.reportEntries;
  response.metadata.reportEntries = [...(Array.isArray(earlier) ? earlier : []), ...entries];
}

/** A document that asks for a 404 is content with one; one that only rules a status out hasn't asked for a 500. */
function asksForStatus({ passed, message, operator = '', expected }: ReportEntry): boolean {
  if (!passed || !/^status /i.test(message)) return false;
  if (operator.startsWith('>')) return !checks[operator]?.(200, String(expected));
  return !['!=', 'not contains', 'exists', 'not exists'].includes(operator);
}
