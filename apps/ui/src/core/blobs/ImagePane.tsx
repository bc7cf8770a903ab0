import type { FileBlobInfo } from '@pelmor/contract';
import { formatBytes } from '@pelmor/engine';
import { type ReactNode, useState } from 'react';

/** Shows where a picture is transparent. */
const CHECKERBOARD =
  'bg-[repeating-conic-gradient(var(--ui-line)_0_25%,transparent_0_50%)] bg-size-[16px_16px]';

interface ImagePaneProps {
  blob: FileBlobInfo;
  label: string;
  note?: string;
}

function Picture({ blob, label }: ImagePaneProps): ReactNode {
  const [size, setSize] = useState<string | null>(null);
  const [isBroken, setIsBroken] = useState(false);
  if (isBroken) return <p className="text-text-muted">This picture is damaged and can't be shown.</p>;
  return (
    <figure className="flex max-w-full flex-col items-center gap-2">
      <div className={`max-w-full rounded border border-border ${CHECKERBOARD}`}>
        <img
          src={blob.dataUrl}
          alt={`${label} version`}
          className="max-h-[60vh] max-w-full object-contain"
          onError={() => setIsBroken(true)}
          onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) =>
            setSize(`${naturalWidth} × ${naturalHeight} px`)
          }
        />
      </div>
      <figcaption className="text-xs text-text-muted tabular-nums">
        {[size, formatBytes(blob.size)].filter(Boolean).join(' · ')}
      </figcaption>
    </figure>
  );
}

/** One version of a picture, filling the view. */
export function ImageAtRefPane({ blob, label, note = 'at this commit' }: ImagePaneProps): ReactNode {
  return (
    <div className="flex h-full flex-col">
      <p className="flex h-7 shrink-0 items-center gap-1.5 border-b border-border bg-panel px-3 text-sm">
        <span className="truncate font-medium">{label}</span>
        <span className="shrink-0 text-text-muted">({note})</span>
      </p>
      <div className="flex min-h-0 flex-1 overflow-auto p-6">
        <div className="m-auto max-w-full">
          <Picture blob={blob} label={label} />
        </div>
      </div>
    </div>
  );
}
