/** Kinds of files that never open as text. */
const BINARY_EXTENSIONS = new Set(
  [
    'zip rar tar gz bz2 7z xz tgz',
    'exe dll so dylib app dmg pkg deb rpm msi apk',
    'png jpg jpeg gif bmp ico webp tiff tif psd heic avif',
    'mp3 mp4 mov avi mkv wav flac ogg webm m4a m4v',
    'pdf doc docx xls xlsx ppt pptx',
    'class pyc o a lib',
    'woff woff2 ttf otf eot',
    'db sqlite sqlite3',
  ].flatMap((kind) => kind.split(' ')),
);

/** A name without a dot is taken whole. */
export const isBinaryExtension = (path: string): boolean => {
  const name = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
  return BINARY_EXTENSIONS.has(name.slice(name.lastIndexOf('.') + 1).toLowerCase());
};
