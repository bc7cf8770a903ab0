import type { HistoryEntry } from '@pelmor/contract';
import { useEffect, useState } from 'react';
import { type AttachmentChange, checkAttachmentChanges } from '../entries/checkAttachmentChanges';
import { summariesOf } from '../entries/summariesOf';

/** A card that is only scrolled past has no file hashed. */
const CHECK_DELAY_MS = 150;

/** As the files are when the card shows, and again when it is opened or closed. */
export function useAttachmentChanges(entry: HistoryEntry, isExpanded: boolean): AttachmentChange[] {
  const [changes, setChanges] = useState<AttachmentChange[]>([]);
  useEffect(() => {
    if (!summariesOf(entry).request.fileAttachments) return;
    const timer = setTimeout(
      () => checkAttachmentChanges(entry).then(setChanges),
      isExpanded ? 0 : CHECK_DELAY_MS,
    );
    return () => clearTimeout(timer);
  }, [entry, isExpanded]);
  return changes;
}
