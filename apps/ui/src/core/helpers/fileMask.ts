/** The masks that a search offers. */
export const DEFAULT_FILE_MASKS = ['*.pelm', '*.yaml', '*.json', '*.sh'];

function asPattern(mask: string): RegExp {
  const escaped = mask.replace(/[.+^${}()|[\]\\]/g, '\\$&');
  return new RegExp(`^${escaped.replaceAll('*', '.*').replaceAll('?', '.')}$`, 'is');
}

/** Masks stand between commas or semicolons; one with "!" before it leaves out what it matches. */
export function matchesFileMask(name: string, mask: string): boolean {
  const parts = mask.split(/[,;]/).map((part) => part.trim());
  const isMatched = (part: string) => asPattern(part).test(name);
  const left = parts.filter((part) => part.startsWith('!')).map((part) => part.slice(1).trim());
  if (left.some(isMatched)) return false;
  const wanted = parts.filter((part) => part && !part.startsWith('!'));
  return wanted.length === 0 || wanted.some(isMatched);
}

export const isHiddenByFileMask = (name: string, { fileMask }: { fileMask?: string }): boolean =>
  Boolean(fileMask?.trim()) && !matchesFileMask(name, fileMask?.trim() ?? '');
