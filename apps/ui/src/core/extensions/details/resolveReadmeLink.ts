/** An address in a README, where a relative one means a file of the repository at `base`. */
export function resolveReadmeLink(url: string, base?: string): string {
  if (!url || !base || /^([a-z][a-z\d+.-]*:|#|\/\/)/i.test(url)) return url;
  return `${base}/${url.replace(/^\.?\//, '')}`;
}
