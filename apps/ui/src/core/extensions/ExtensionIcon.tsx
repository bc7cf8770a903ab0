/*
 * Shows an extension's icon as a picture when it is a web or data address, and otherwise as a
 * named icon, with a logo or puzzle piece to fall back on.
 */
import type { ExtensionRecord } from '@pelmor/contract';
import { Puzzle } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { ForeignPicture } from '../elements/ForeignPicture';
import { Logo } from '../elements/Logo';
import { NamedIcon } from '../elements/NamedIcon';

export function ExtensionIcon({ extension: { icon, type } }: { extension: ExtensionRecord }): ReactNode {
  // Holds the address that failed and not just a flag, so a changed icon gets a new try.
  const [failedImage, setFailedImage] = useState<string>();
  // The http prefix also covers https.
  const isImage = icon !== undefined && /^(http|data:)/.test(icon);
  const fallback = type === 'core' ? <Logo size={36} /> : <Puzzle size={28} />;
  return (
    <span
      aria-hidden
      className="flex size-14 shrink-0 @max-[260px]:size-9 items-center justify-center overflow-hidden rounded-md bg-active text-text-muted [&_.lucide]:stroke-[1.5]"
    >
      {isImage && icon !== failedImage ? (
        <ForeignPicture
          src={icon}
          fallback={fallback}
          alt=""
          className="size-full object-cover"
          onError={() => setFailedImage(icon)}
        />
      ) : (
        <NamedIcon name={isImage ? undefined : icon} size={28} fallback={fallback} />
      )}
    </span>
  );
}
