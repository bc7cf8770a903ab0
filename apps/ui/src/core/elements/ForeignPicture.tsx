import { type ComponentProps, type ReactNode, useEffect, useState } from 'react';
import { canBeDrawn, isRaster } from './canBeDrawn';

interface ForeignPictureProps extends ComponentProps<'img'> {
  src: string;
  /** Shown in place of a picture that takes too long. */
  fallback?: ReactNode;
}

/** The one way to show somebody else's picture: a small SVG can take for ever to draw, and the window with it. */
export function ForeignPicture({
  src,
  fallback = <span className="bg-bg text-text-muted">This picture takes too long to draw.</span>,
  ...image
}: ForeignPictureProps): ReactNode {
  const [tried, setTried] = useState<{ src: string; isDrawn: boolean }>();
  useEffect(() => {
    if (isRaster(src)) return;
    const left = new AbortController();
    const end = (isDrawn: boolean) => left.signal.aborted || setTried({ src, isDrawn });
    canBeDrawn(src, left.signal).then(end, () => end(false));
    return () => left.abort();
  }, [src]);
  if (isRaster(src) || (tried?.src === src && tried.isDrawn))
    return <img {...image} alt={image.alt} src={src} />;
  return tried?.src === src && fallback;
}
