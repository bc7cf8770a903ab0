export type HeaderRecord = Record<string, string>;

const matching = (headers: HeaderRecord, name: string) =>
  Object.keys(headers).filter((key) => key.toLowerCase() === name.toLowerCase());

export const hasHeader = (headers: HeaderRecord, name: string): boolean => matching(headers, name).length > 0;

export function getHeader(headers: HeaderRecord, name: string): string | undefined {
  const [key] = matching(headers, name);
  return key === undefined ? undefined : headers[key];
}

export function deleteHeader(headers: HeaderRecord, name: string): void {
  for (const key of matching(headers, name)) delete headers[key];
}

export function applyDefaultRequestHeaders(headers: HeaderRecord, url: URL, connection = 'close'): void {
  const defaults: HeaderRecord = {
    'User-Agent': 'Pelmor/1.0 (Chromium)',
    Accept: '*/*',
    'Accept-Encoding': 'gzip, deflate, br',
    Host: url.host,
    Connection: connection,
    'Accept-Language': 'en-US,en;q=0.9',
    'Sec-Fetch-Mode': 'cors',
    'Sec-Fetch-Site': 'cross-site',
    'Sec-Fetch-Dest': 'empty',
  };
  for (const [name, value] of Object.entries(defaults)) if (!hasHeader(headers, name)) headers[name] = value;
}
