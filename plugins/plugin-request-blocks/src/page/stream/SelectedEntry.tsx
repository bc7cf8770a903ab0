/*
 * Shows the chosen message of a stream in a pane of its own. The entry is turned into bytes, a
 * content type and a file name, from which `useBodyView` makes the controls of the bar and the
 * content below. Closing only clears `selected` on the connection.
 */
import { formatBytes } from '@pelmor/sdk';
import { X } from 'lucide-react';
import { memo, useMemo } from 'react';
import { useBodyView } from '../response/body/useBodyView';
import { BarIconButton, Note } from '../response/Fold';
import type { Connection } from './Connection';
import type { Entry } from './EntryList';
import { hexadecimal } from './entryTexts';

function asBody({ data, size }: Entry): Parameters<typeof useBodyView> {
  // Binary data is shown as hex digits, so the bytes 10 and 255 read `0a ff`; the fourth value
  // hands over the raw bytes.
  if (typeof data !== 'string') return [hexadecimal(data), 'text/plain', 'message.bin', data];
  // Several times quicker than `encode` for a large message.
  const bytes = new Uint8Array(size);
  // `encodeInto` stops when the array is full, so `size` must be the length in UTF-8: a smaller
  // one would cut the text, a larger one leave zeros behind it.
  new TextEncoder().encodeInto(data, bytes);
  // Only the first character after blanks decides and nothing is parsed, so `[1, 2` counts as JSON
  // too.
  return /^\s*[{[]/.test(data)
    ? [bytes, 'application/json', 'message.json']
    : [bytes, 'text/plain', 'message.txt'];
}

export const SelectedEntry = memo(({ entry, connection }: { entry: Entry; connection: Connection }) => {
  // Keeps the same byte array while the entry stays the same, so that a further render doesn't
  // encode it again.
  const { controls, content } = useBodyView(...useMemo(() => asBody(entry), [entry]));
  return (
    <section
      aria-label="Selected message"
      className="flex min-h-20 flex-1 basis-0 flex-col border-t border-border"
    >
      <div className="flex h-8 shrink-0 items-center gap-0.5 border-b border-border bg-panel pr-1.5 pl-3">
        <span className="mr-auto truncate text-sm text-text-muted">
          <span className="font-medium text-text capitalize">{entry.kind}</span>
          {typeof entry.data !== 'string' && ' · Binary'} · {formatBytes(entry.size)}
        </span>
        {controls}
        <BarIconButton label="Close" icon={X} onClick={() => connection.update({ selected: undefined })} />
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto select-text [&_.cm-scroller]:max-h-none!">
        {entry.size > 0 ? content : <Note>The message is empty.</Note>}
      </div>
    </section>
  );
});
