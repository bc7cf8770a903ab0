function asPattern(mask: string): RegExp {
  const escaped = mask.replace(/[.+^${}()|[\]\\]/g, '\\$&');
  return new RegExp(`^${escaped.replaceAll('*', '.*').replaceAll('?', '.')}$`, 'is');
}

/**
 * Tells which file names a mask lets through. Its parts stand between commas or semicolons; one with "!" before it
 * leaves out what it matches.
 */
export function matchesFileMask(mask: string): (name: string) => boolean {
  const parts = mask.split(/[,;]/).map((part) => part.trim());
  const left = parts.filter((part) => part.startsWith('!')).map((part) => asPattern(part.slice(1).trim()));
  const wanted = parts.filter((part) => part && !part.startsWith('!')).map(asPattern);
  const isIn = (patterns: RegExp[], name: string) => patterns.some((pattern) => pattern.test(name));
  return (name) => !isIn(left, name) && (wanted.length === 0 || isIn(wanted, name));
}
