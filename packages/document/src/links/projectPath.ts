/**
 * The one form of a link's path: relative to the project, with "/" and without a leading one. Nothing when the path
 * leads out of the project.
 */
export function normalizeProjectPath(path: string): string | undefined {
  const parts: string[] = [];
  for (const part of path.trim().replaceAll('\\', '/').split('/')) {
    if (part === '' || part === '.') continue;
    if (part === '..') {
      if (parts.pop() === undefined) return undefined;
    } else parts.push(part);
  }
  if (parts.length === 0 || /^[A-Za-z]:/.test(parts[0] ?? '') || path.includes('\0')) return undefined;
  return parts.join('/');
}

/** Names a block of another document. A copied file holds the same uids, so the file is part of the name. */
export function linkedBlockKey(originalFile: string, blockUid: string): string {
  return `${normalizeProjectPath(originalFile) ?? originalFile}#${blockUid}`;
}
