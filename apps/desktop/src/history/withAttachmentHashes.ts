/*
 * Adds to an entry's file attachments the hash, size and type of each file, and the path where it
 * was found. The given entry is never changed: it is returned as it is or copied.
 */
import { isAbsolute, join } from 'node:path';
import type { HistoryAttachment, HistoryEntry } from '@pelmor/contract';
import { mimeTypeForPath } from '@pelmor/engine/node';
import { hashFile } from '../disk/readFiles';

/** Looks for the file where the sender does. One that isn't found stays without a hash, and never counts as changed. */
async function withHash(attachment: HistoryAttachment, project: string): Promise<HistoryAttachment> {
  const written = attachment?.path;
  // An attachment that already has a hash keeps it.
  if (typeof written !== 'string' || !written || attachment.hash) return attachment;
  // "/a.txt" is tried as written, then inside the project; a relative path is tried only there.
  for (const path of [...(isAbsolute(written) ? [written] : []), join(project, written)]) {
    const found = await hashFile(path).catch(() => undefined);
    if (!found?.exists) continue;
    const mimeType = attachment.mimeType ?? (await mimeTypeForPath(path));
    return { ...attachment, path, mimeType, hash: found.hash, size: found.size };
  }
  return attachment;
}

export async function withAttachmentHashes(entry: HistoryEntry, project: string): Promise<HistoryEntry> {
  const { request } = entry;
  if (!Array.isArray(request?.fileAttachments)) return entry;
  const fileAttachments = await Promise.all(request.fileAttachments.map((file) => withHash(file, project)));
  return { ...entry, request: { ...request, fileAttachments } };
}
