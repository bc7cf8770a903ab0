import type { PelmBlock, ReportEntry, ResponseState } from '@pelmor/sdk';
import { checks, type TestPattern } from './assertionOperators';
import { checkAssertions, type Fill } from './checkAssertions';

/** Checks a section's assertions and puts their entries, and whether they asked for its status, into the response. */
export async function reportAssertions(
  section: PelmBlock,
  response: ResponseState,
  test: TestPattern,
  fill?: Fill,
): Promise<void> {
  const entries = await checkAssertions(section, response, test, fill);
  if (entries.length === 0) return;
  response.metadata ??= {};
  response.metadata.isStatusExpected = entries.some((entry) => asksForStatus(entry, test));
  const earlier = response.metadata.reportEntries;
  response.metadata.reportEntries = [...(Array.isArray(earlier) ? earlier : []), ...entries];
}

/** A document that asks for a 404 is content with one; one that only rules a status out hasn't asked for a 500. */
function asksForStatus(
  { passed, message, operator = '', expected }: ReportEntry,
  test: TestPattern,
): boolean {
  if (!passed || !/^status /i.test(message)) return false;
  if (operator.startsWith('>')) return !checks[operator]?.(200, String(expected), test);
  return !['!=', 'not contains', 'exists', 'not exists'].includes(operator);
}
