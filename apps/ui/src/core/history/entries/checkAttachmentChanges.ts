/*
 * Compares the attachments of an entry with the files on disk and returns just those that differ.
 * All files are hashed at once, and the results keep the order of the attachments.
 */
import type { HistoryAttachment, HistoryEntry } from '@pelmor/contract';
import { bridge } from '../../bridge';
import { summariesOf } from './summariesOf';

export interface AttachmentChange {
  attachment: HistoryAttachment;
  status: 'modified' | 'missing';
}

async function check(attachment: HistoryAttachment): Promise<AttachmentChange[]> {
  // Without a path or a recorded hash there is nothing to compare, so no change is reported.
  if (!attachment.path || !attachment.hash) return [];
  const now = await bridge.files.hash(attachment.path).catch(() => undefined);
  // A failed call lands here as well, so a file that cannot be read counts as missing.
  if (!now?.exists) return [{ attachment, status: 'missing' }];
  return now.hash === attachment.hash ? [] : [{ attachment, status: 'modified' }];
}

export const checkAttachmentChanges = async (entry: HistoryEntry): Promise<AttachmentChange[]> =>
  (await Promise.all((summariesOf(entry).request.fileAttachments ?? []).map(check))).flat();
