/** Windows separates with "\"; the page compares and shows paths with "/". */
export const withSlashes = (path: string): string => path.replaceAll('\\', '/');

export const fileName = (path: string): string => withSlashes(path).split('/').filter(Boolean).at(-1) ?? path;
