import type { FileBlobInfo, FileCategory } from '@pelmor/contract';
import { formatBytes } from '@pelmor/engine';
import {
  Archive,
  Binary,
  Database,
  FileText,
  FileType,
  Film,
  Image,
  type LucideIcon,
  Music,
  SquareTerminal,
} from 'lucide-react';
import type { ReactNode } from 'react';
import { fileName } from '../helpers/paths';

const icons: Record<FileCategory, LucideIcon> = {
  image: Image,
  document: FileText,
  text: FileText,
  audio: Music,
  video: Film,
  font: FileType,
  archive: Archive,
  executable: SquareTerminal,
  database: Database,
  binary: Binary,
};

/** Stands for a file that can't be shown as text. */
export function BinaryFileCard({ blob, filePath }: { blob: FileBlobInfo; filePath: string }): ReactNode {
  const Icon = icons[blob.category] ?? Binary;
  return (
    <div className="flex h-full items-center justify-center overflow-auto p-6">
      <div className="flex max-w-md flex-col items-center gap-1 rounded-md border border-border bg-panel px-10 py-8 text-center">
        <Icon size={36} strokeWidth={1.25} className="mb-3 text-text-muted" aria-hidden />
        <p className="font-medium break-all select-text">{fileName(filePath)}</p>
        <p className="text-sm text-text-muted">{blob.label || 'Binary file'}</p>
        <p className="text-sm text-text-muted tabular-nums">{formatBytes(blob.size)}</p>
        <p className="mt-3 text-sm text-text-muted">This file type cannot be previewed in Pelmor.</p>
      </div>
    </div>
  );
}
