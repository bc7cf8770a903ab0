/**
 * Tells kinds of files by their extension, in either case: LOGO.SVG counts.
 */
export const isPelmFile = (path: string): boolean => /\.pelm$/i.test(path);
export const isSvgFile = (path: string): boolean => /\.svg$/i.test(path);
export const hasRenderedView = (path: string): boolean => isPelmFile(path) || isSvgFile(path);
