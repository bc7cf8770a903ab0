export type Cookie = { value: string } & Record<string, string | true>;

/** The cookies that response headers set, by name; attributes keep the case they were written in. */
export function parseCookies(headers: unknown): Record<string, Cookie> {
  const cookies = new Map<string, Cookie>();
  if (!Array.isArray(headers)) return {};
  for (const header of headers) {
    if (typeof header?.key !== 'string' || header.key.toLowerCase() !== 'set-cookie') continue;
    const [first = '', ...attributes] = String(header.value ?? '')
      .split(';')
      .map((part) => part.trim());
    const [name, value = ''] = splitAtEquals(first);
    if (name === '') continue;
    const entries = attributes
      .filter((part) => part !== '')
      .map((part): [string, string | true] => {
        const [attribute, text] = splitAtEquals(part);
        return [attribute, text ?? true];
      });
    cookies.set(name, { ...Object.fromEntries(entries), value });
  }
  return Object.fromEntries(cookies);
}

function splitAtEquals(text: string): [name: string, value?: string] {
  const at = text.indexOf('=');
  return at === -1 ? [text] : [text.slice(0, at).trim(), text.slice(at + 1).trim()];
}
