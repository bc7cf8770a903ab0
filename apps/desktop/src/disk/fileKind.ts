/*
 * Sorts files into categories, mainly by extension and otherwise by looking for a zero byte in a
 * sample. The tables are turned into lookup maps once, at load, and the functions derive the
 * label, the binary flag and the picture type from them.
 */
import type { FileCategory } from '@pelmor/contract';

export const BLOB_SNIFF_BYTES = 8000;
const LARGEST_PICTURE = 20 * 1024 * 1024;

/**
 * An extension listed twice would take the category of the later row, because the map is filled in
 * order.
 */
const EXTENSIONS: [category: FileCategory, label: string, extensions: string][] = [
  [
    'image',
    'Image',
    'png apng jpg jpeg gif webp avif bmp ico svg tif tiff heic heif psd raw cr2 nef xcf sketch fig',
  ],
  ['document', 'Document', 'pdf doc docx xls xlsx ppt pptx odt ods odp key pages numbers epub'],
  ['audio', 'Audio file', 'mp3 wav ogg oga flac m4a aac aiff wma opus'],
  ['video', 'Video file', 'mp4 m4v mov webm avi mkv wmv flv mpg mpeg'],
  ['font', 'Font file', 'ttf otf woff woff2 eot'],
  ['archive', 'Archive', 'zip gz tgz tar rar 7z bz2 xz zst dmg iso pkg jar war apk ipa whl nupkg'],
  ['executable', 'Program file', 'exe dll so dylib msi deb rpm o a lib class pyc wasm node'],
  ['database', 'Database file', 'sqlite sqlite3 db mdb accdb realm'],
  ['binary', 'Binary file', ''],
  ['text', 'Text file', ''],
];
const categoryByExtension = new Map(
  EXTENSIONS.flatMap(([category, , extensions]) => extensions.split(' ').map((name) => [name, category])),
);
// A name without an extension must find no entry, or its sample would never be looked at.
categoryByExtension.delete('');
const labels = new Map(EXTENSIONS.map(([category, label]) => [category, label]));

const PICTURES: Record<string, string> = {
  png: 'image/png',
  apng: 'image/apng',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  avif: 'image/avif',
  bmp: 'image/bmp',
  ico: 'image/x-icon',
  svg: 'image/svg+xml',
};

/**
 * Gives the last extension in lower case: `a/b.TAR.GZ` becomes `gz`. A leading dot does not count,
 * so `.gitignore` has none.
 */
export const extensionOf = (path: string): string =>
  /[^/\\]\.([^./\\]*)$/.exec(path)?.[1]?.toLowerCase() ?? '';

export const containsNulByte = (bytes: Uint8Array): boolean =>
  bytes.subarray(0, BLOB_SNIFF_BYTES).includes(0);

/**
 * A known extension wins over the content; an unknown one without a sample counts as text.
 */
export const classifyFileKind = (path: string, sample?: Uint8Array): FileCategory =>
  categoryByExtension.get(extensionOf(path)) ?? (sample && containsNulByte(sample) ? 'binary' : 'text');

/**
 * An SVG is in the image category, but its content is text.
 */
export const isBinaryFileKind = (category: FileCategory, path: string): boolean =>
  category !== 'text' && extensionOf(path) !== 'svg';

/**
 * `a.pdf` gives `PDF document`; a binary file without an extension gives just `Binary file`.
 */
export function labelOf(category: FileCategory, path: string): string {
  const label = labels.get(category) ?? '';
  const extension = extensionOf(path);
  return category === 'text' || !extension ? label : `${extension.toUpperCase()} ${label.toLowerCase()}`;
}

/** The type of a picture that a page can show whole, or null. */
export const pictureTypeOf = (path: string, size: number): string | null =>
  size <= LARGEST_PICTURE ? (PICTURES[extensionOf(path)] ?? null) : null;
