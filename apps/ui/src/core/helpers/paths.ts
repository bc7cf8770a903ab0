/** Windows separates with "\"; the page compares and shows paths with "/". */
export const withSlashes = (path: string): string => path.replaceAll('\\', '/');

export const fileName = (path: string): string => withSlashes(path).split('/').filter(Boolean).at(-1) ?? path;

/** The text before a path's last separator; empty at the top. */
export const parentFolder = (path: string): string => path.replace(/[\\/]?[^\\/]*$/, '');

/** Whether a path is this folder or lies somewhere below it. */
export const isInside = (folder: string, path: string): boolean =>
  path === folder || (path.startsWith(folder) && /[\\/]/.test(path.charAt(folder.length)));

/** A path below a folder as seen from there, with "/" and without a leading one; nothing for any other path. */
export function relativePath(folder: string | null, path: string): string | undefined {
  const root = withSlashes(folder ?? '').replace(/\/$/, '');
  return folder && isInside(root, withSlashes(path)) ? withSlashes(path).slice(root.length + 1) : undefined;
}
