/*
 * Reads one file through the bridge and picks a view by what came back: the picture if there is a
 * data URL, a card if the file merely exists, and otherwise a message.
 */
import { useQuery } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { BinaryFileCard } from './BinaryFileCard';
import { BlobLoadingSkeleton } from './BlobLoadingSkeleton';
import { ImageAtRefPane } from './ImagePane';

/** A file that has no text: a picture is shown, of any other kind what it is. */
export function BinaryFileViewer({ source, title }: { source: string | null; title: string }): ReactNode {
  // Without a source the query is disabled and isLoading is false, so the view goes straight to
  // the message. With retry off, a failed read gets there at once too.
  const { data: blob, isLoading } = useQuery({
    queryKey: cacheKeys.fileBlob(source),
    queryFn: () => (source ? bridge.files.readBlob(source) : null),
    enabled: source !== null,
    refetchInterval: false,
    retry: false,
  });
  if (isLoading) return <BlobLoadingSkeleton columns={1} />;
  if (blob?.exists && blob.dataUrl) return <ImageAtRefPane blob={blob} label={title} note={blob.label} />;
  // The one blob fills both places of the pair; single keeps the card from comparing it with
  // itself.
  if (blob?.exists) return <BinaryFileCard single base={blob} compare={blob} filePath={source ?? title} />;
  return (
    <div className="flex h-full flex-col items-center justify-center gap-1 p-6 text-center">
      <p>{title}</p>
      <p className="text-sm text-text-muted">This file could not be read.</p>
    </div>
  );
}
