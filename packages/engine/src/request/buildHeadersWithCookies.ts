/*
 * Reads the header and cookie tables of a section and joins the cookies into one header value.
 * Both come from `getTable`, so rows that are switched off or have no key are gone before the
 * joining starts.
 */
import type { KeyValueRow, PelmBlock } from '@pelmor/contract';
import { getTable, type Variables } from './getTable';

/** A section's headers with its cookies folded into the one `Cookie` header. */
export function buildHeadersWithCookies(section: PelmBlock, variables?: Variables): KeyValueRow[] {
  const headers = getTable('headers-table', section, variables);
  const cookies = getTable('cookies-table', section, variables)
    .map(({ key, value }) => `${key}=${value}`)
    .join('; ');
  if (cookies === '') return headers;
  const existing = headers.find((header) => header.key.toLowerCase() === 'cookie');
  if (!existing)
    return [...headers, { key: 'Cookie', value: cookies, enabled: true, omitIfUnresolved: false }];
  // A written `a=1` and a cookie row `sid` with `1` give `a=1; sid=1`.
  const value = existing.value === '' ? cookies : `${existing.value}; ${cookies}`;
  // Compared by identity, so a second `Cookie` header stays as it was.
  return headers.map((header) => (header === existing ? { ...header, value } : header));
}
