import type { FileBlobInfo } from '@pelmor/contract';

const TEXT_DIFF_SIZE_LIMIT = 2 * 1024 * 1024;

/** Absent when it could not be read. */
export type FileVersion = FileBlobInfo | null | undefined;

export interface BlobPair {
  base: FileVersion;
  compare: FileVersion;
}

/** An SVG file counts as `image`, though it has a text too. */
export function classifyBlobs(...versions: FileVersion[]): 'image' | 'binary' | 'tooLarge' | 'text' {
  const existing = versions.flatMap((blob) => (blob?.exists ? blob : []));
  if (existing.some(({ dataUrl }) => dataUrl)) return 'image';
  if (existing.some(({ binary, category }) => binary || category === 'image')) return 'binary';
  return existing.some(isTooLargeForText) ? 'tooLarge' : 'text';
}

export const isTooLargeForText = (blob: FileVersion): boolean => (blob?.size ?? 0) > TEXT_DIFF_SIZE_LIMIT;

export function changeKindOf({ base, compare }: BlobPair): 'added' | 'deleted' | 'changed' {
  if (!base?.exists) return 'added';
  return compare?.exists ? 'changed' : 'deleted';
}
