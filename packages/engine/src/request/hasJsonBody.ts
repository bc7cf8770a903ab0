import type { RequestState } from '@pelmor/contract';

/** Whether a request's block or its header calls the body JSON, such as `application/problem+json; charset=utf-8`. */
export function hasJsonBody({ contentType, headers = [] }: Partial<RequestState>): boolean {
  const typeRows = headers.filter(({ key, enabled }) => enabled !== false && /^content-type$/i.test(key));
  const types = [contentType, ...typeRows.map(({ value }) => value)];
  return types.some((type) => /[/+]json\s*(;|$)/i.test(type ?? ''));
}
