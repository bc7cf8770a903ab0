import { type ReactNode, useEffect, useState } from 'react';
import { context } from '../../pluginContext';
import { Note } from '../Fold';

/** The height that the user has dragged, or else the most that the panel allows. */
export const frameClasses = 'block h-[var(--response-editor-height,400px)] w-full';

/** An address for bytes, under a type that we choose: what the server calls them decides nothing. */
function useBlobAddress(bytes: Uint8Array, type: string): string | undefined {
  const [made, setMade] = useState<{ bytes: Uint8Array; address: string }>();
  useEffect(() => {
    const address = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type }));
    setMade({ bytes, address });
    return () => URL.revokeObjectURL(address);
  }, [bytes, type]);
  return made?.bytes === bytes ? made.address : undefined;
}

const TOO_SLOW = 'This picture takes too long to draw. Save it to open it in another program.';

/** Only ever an `img`: in a frame, the script of an SVG could reach the bridge. */
export function ImageView({ bytes, type }: { bytes: Uint8Array; type: string }): ReactNode {
  const address = useBlobAddress(bytes, type);
  const [loaded, setLoaded] = useState<{ address: string; size: string | null }>();
  const size = loaded?.address === address ? loaded?.size : undefined;
  const { ForeignPicture } = context.ui.components;
  if (!address) return null;
  if (size === null) return <Note>This picture can't be shown. Save it to open it in another program.</Note>;
  return (
    <figure className="flex h-[var(--response-body-height,auto)] max-h-[var(--response-editor-height,400px)] flex-col items-center justify-center gap-2 p-3">
      <ForeignPicture
        src={address}
        fallback={<Note>{TOO_SLOW}</Note>}
        alt="The response"
        // Dragged into a window, the address would open as a document of our origin.
        draggable={false}
        onLoad={({ currentTarget: image }) =>
          setLoaded({ address, size: `${image.naturalWidth} × ${image.naturalHeight}` })
        }
        onError={() => setLoaded({ address, size: null })}
        className="m-0 min-h-0 max-w-full object-contain"
      />
      <figcaption className="h-5 shrink-0 text-sm text-text-muted">{size}</figcaption>
    </figure>
  );
}

export function PdfView({ bytes }: { bytes: Uint8Array }): ReactNode {
  const address = useBlobAddress(bytes, 'application/pdf');
  return (
    address && (
      <iframe
        key={address}
        title="The response as a PDF"
        src={`${address}#toolbar=0`}
        className={frameClasses}
      />
    )
  );
}
