/*
 * Renders the attached files of a request as rows of key, name and size, and flags those whose
 * file is gone or differs from what was recorded. The component checks nothing itself: the caller
 * passes in the finished changes, each row looks up its own change, and the status of that change
 * picks the word and tooltip shown.
 */
import type { HistoryAttachment } from '@pelmor/contract';
import { Paperclip, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from '../../elements/classes';
import { Tip } from '../../elements/Tip';
import type { AttachmentChange } from '../entries/checkAttachmentChanges';
import { formatHistorySize } from '../entries/formatting';
import { HighlightMatch } from './HighlightMatch';

/**
 * Keyed by the `status` of an `AttachmentChange`, so a new status there needs a row here too.
 */
const WARNINGS = {
  missing: { word: 'missing', tip: 'File no longer exists' },
  modified: { word: 'changed', tip: 'File has changed since this request was made' },
};

interface HistoryAttachmentListProps {
  attachments: HistoryAttachment[];
  changes: AttachmentChange[];
  query: string;
}

export function HistoryAttachmentList({
  attachments,
  changes,
  query,
}: HistoryAttachmentListProps): ReactNode {
  return (
    <div>
      <h4 className="flex h-6 items-center gap-1 font-medium text-text-muted">
        <Paperclip size={12} aria-hidden /> File Attachments
      </h4>
      {attachments.map((file, index) => {
        // Matched by reference, not by key or name, because fields may repeat. `changes` must
        // therefore hold the same attachment objects as `attachments`; an equal copy would show no
        // warning.
        const change = changes.find(({ attachment }) => attachment === file);
        const warning = change && WARNINGS[change.status];
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: fields repeat, and the list never changes
          <div key={index} className={classes('flex items-center gap-2', warning && 'text-status-warning')}>
            <span className="min-w-0 flex-1 font-mono wrap-anywhere select-text">
              <HighlightMatch text={`${file.key}=${file.name}`} query={query} />
              {file.size !== undefined && ` (${formatHistorySize(file.size)})`}
            </span>
            {warning && (
              <Tip label={warning.tip}>
                <span className="flex items-center gap-1">
                  <TriangleAlert size={12} aria-hidden /> {warning.word}
                </span>
              </Tip>
            )}
          </div>
        );
      })}
    </div>
  );
}
