/**
 * Turns a document's path into the name of its history file: a readable base, and a hash of the
 * normalized path that keeps documents with the same base apart.
 */
export function fnv1aHex(text: string): string {
  let hash = 2166136261;
  // `Math.imul` multiplies in 32 bits; an ordinary product would grow too large to keep its low
  // bits.
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619);
  return (hash >>> 0).toString(16).padStart(8, '0');
}

export const normalizePath = (path: string): string => path.replaceAll('\\', '/').replace(/\/+$/, '');

const baseOf = (path: string): string =>
  (path.slice(path.lastIndexOf('/') + 1).replace(/\.pelm$/, '') || 'unknown').replace(/[^\w-]/g, '_');

/** `asWritten` is for a document whose path differs from another's only in letter case. */
export function historyFileName(document: string, { asWritten = false } = {}): string {
  const path = normalizePath(document);
  return `${baseOf(path)}-${fnv1aHex(asWritten ? path : path.toLowerCase())}-history.json`;
}

export const isHashedFileName = (name: string): boolean => /-[\da-f]{8}-history\.json$/.test(name);

export const legacyHistoryFileName = (document: string): string => `${baseOf(document)}-history.json`;
