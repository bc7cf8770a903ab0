/** A header's value, in whatever case its name was typed. */
export function getHeader(headers: Readonly<Record<string, string>>, name: string): string | undefined {
  const wanted = name.toLowerCase();
  for (const key in headers)
    if (key.length === wanted.length && key.toLowerCase() === wanted) return headers[key];
  return undefined;
}
