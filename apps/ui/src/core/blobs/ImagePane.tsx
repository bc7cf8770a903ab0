/*
 * Shows a version of a picture below a header, or a sentence in its place when there is nothing to
 * draw. ImagePane decides between the two from the blob, and Picture handles what is known only
 * once the browser has decoded the data: its dimensions, or that it is damaged. ImageAtRefPane is
 * the same pane on its own, without a comparison.
 */
import type { FileBlobInfo } from '@pelmor/contract';
import { formatBytes } from '@pelmor/engine';
import { type ReactNode, useState } from 'react';
import { ForeignPicture } from '../elements/ForeignPicture';
import type { FileVersion } from './classifyBlobs';
import { PaneHeader, type PaneHeaderProps } from './PaneHeader';

/** Shows where a picture is transparent. */
const CHECKERBOARD =
  'bg-[repeating-conic-gradient(var(--ui-line)_0_25%,transparent_0_50%)] bg-size-[16px_16px]';

/**
 * Its state belongs to one address. ImagePane uses the data URL as the key, so another picture
 * starts afresh; without that, the dimensions or the damaged state of the last one would stay.
 */
function Picture({
  address,
  blob,
  label,
}: {
  address: string;
  blob: FileBlobInfo;
  label: string;
}): ReactNode {
  // Null until the picture has loaded. The caption filters it out, so the file size stands alone
  // first and the dimensions join in front of it, as in "640 × 480 px" and then the size.
  const [size, setSize] = useState<string | null>(null);
  // Nothing sets this back to false; only a new mount tries the picture again.
  const [isBroken, setIsBroken] = useState(false);
  if (isBroken) return <p className="text-text-muted">This picture is damaged and can't be shown.</p>;
  return (
    <figure className="flex max-w-full flex-col items-center gap-2">
      <div className={`max-w-full rounded border border-border ${CHECKERBOARD}`}>
        <ForeignPicture
          src={address}
          alt={`${label} version`}
          // With what stands around it, in the lowest window too.
          className="max-h-[min(60vh,100vh-264px)] max-w-full object-contain"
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

/** One version of a picture. */
export function ImagePane({ blob, ...header }: PaneHeaderProps & { blob: FileVersion }): ReactNode {
  // There are three cases: a blob with a data URL is drawn, one that exists without it is reported
  // as too large with its size, and one that is absent or doesn't exist is not in this version.
  return (
    <div className="flex min-h-0 min-w-0 flex-col">
      <PaneHeader {...header} />
      <div className="flex min-h-0 flex-1 overflow-auto p-6">
        <div className="m-auto max-w-full">
          {blob?.exists && blob.dataUrl ? (
            <Picture key={blob.dataUrl} address={blob.dataUrl} blob={blob} label={header.label} />
          ) : (
            <p className="text-center text-text-muted">
              {blob?.exists
                ? `${formatBytes(blob.size)}. This image is too large to preview here.`
                : 'Not in this version'}
            </p>
          )}
        </div>
      </div>
    </div>
  );
}

/** A picture that fills the view. */
export const ImageAtRefPane = ({
  blob,
  label,
  note = 'at this commit',
}: {
  blob: FileVersion;
  label: string;
  /**
   * The default applies when the caller has no note, also when BinaryFileViewer passes a blob
   * label that is undefined.
   */
  note?: string;
}): ReactNode => (
  <div className="grid h-full">
    <ImagePane blob={blob} label={label} note={note} tone="neutral" />
  </div>
);
