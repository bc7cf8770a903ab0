/*
 * Draws the cards that stand in for a file whose content is not shown: a binary file, a text that
 * is too large, or a submodule. They share one frame with an icon, and the first two also share
 * the name and size lines. Each takes a pair of versions and a flag that says whether it stands
 * for one version or for a comparison, which changes the wording and the size line.
 */
import type { FileCategory } from '@pelmor/contract';
import { formatBytes } from '@pelmor/engine';
import {
  Archive,
  Binary,
  Database,
  FileText,
  FileType,
  Film,
  FolderGit2,
  Image,
  type LucideIcon,
  Music,
  SquareTerminal,
} from 'lucide-react';
import { Fragment, type ReactNode } from 'react';
import { fileName } from '../helpers/paths';
import type { BlobPair } from './classifyBlobs';
import { ChangeWord, SizeChange } from './SizeChange';

/**
 * The Record type asks for every category, so a new one doesn't compile until it has an icon here.
 */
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

/**
 * The default icon is looked up by category, so category must stay before icon in this pattern:
 * defaults are worked out from left to right. An undefined category becomes 'binary', while an
 * icon that is passed in, as for a submodule, wins over the category.
 */
export function FileCard({
  category = 'binary',
  icon: Icon = icons[category],
  children,
}: {
  category?: FileCategory;
  icon?: LucideIcon;
  children: ReactNode;
}): ReactNode {
  return (
    <div className="flex h-full overflow-auto p-6">
      <div className="m-auto flex max-w-md flex-col items-center gap-1 rounded-md border border-border bg-panel px-10 py-8 text-center text-sm text-text-muted">
        <Icon size={36} strokeWidth={1.25} className="mb-3" aria-hidden />
        {children}
      </div>
    </div>
  );
}

interface FileCardProps extends BlobPair {
  filePath: string;
  /** One version, which is not compared. */
  single?: boolean;
}

/**
 * The newer version is preferred. For a deleted file compare doesn't exist, so the base still
 * supplies the category, the label and the size.
 */
const shownOf = ({ base, compare }: BlobPair) => (compare?.exists ? compare : base);

const Name = ({ filePath }: FileCardProps): ReactNode => (
  <p className="text-ui font-medium break-all text-text select-text">{fileName(filePath)}</p>
);

/**
 * A single version gives one size, with 0 if there is no blob at all; a comparison leaves the
 * choice between one size and two to SizeChange.
 */
const Size = ({ single, ...pair }: FileCardProps): ReactNode => (
  <p className="tabular-nums">{single ? formatBytes(shownOf(pair)?.size ?? 0) : <SizeChange {...pair} />}</p>
);

/** Stands for a file that can't be shown as text. */
export function BinaryFileCard({
  renamedFrom,
  ...file
}: FileCardProps & { renamedFrom?: string }): ReactNode {
  // May be null or undefined when neither version could be read; the card then has the binary icon
  // and the words "Binary file".
  const shown = shownOf(file);
  return (
    <FileCard category={shown?.category}>
      <Name {...file} />
      <p>
        {shown?.label || 'Binary file'}{' '}
        {!file.single && <ChangeWord {...file} isRenamed={Boolean(renamedFrom)} />}
      </p>
      {renamedFrom && <p className="break-all">from {renamedFrom}</p>}
      <Size {...file} />
      <p className="mt-3">
        {file.single
          ? 'This file type cannot be previewed in Pelmor.'
          : "Changes to this file type can't be shown here."}
      </p>
    </FileCard>
  );
}

export const TooLargeFileCard = (file: FileCardProps): ReactNode => (
  <FileCard category="text">
    <Name {...file} />
    <Size {...file} />
    <p className="mt-3">
      {file.single
        ? 'This file is too large to show here. Open it in an editor to read it.'
        : 'This file is too large to show its changes here. Open it in an editor to compare.'}
    </p>
  </FileCard>
);

/** Stands for a repository inside the project's, of which git records only the commit. */
export function SubmoduleCard({ single, base, compare, filePath }: FileCardProps): ReactNode {
  // A comparison always has two rows, so a submodule that was just added reads "none" as its old
  // commit. Only the first 10 characters of a hash are shown, with the full one in the title. The
  // list never changes its order, so the index is enough to tell old from new.
  const commits = single ? [base?.commit] : [base?.commit, compare?.commit];
  return (
    <FileCard icon={FolderGit2}>
      <p className="text-ui font-medium break-all text-text select-text">{filePath}</p>
      <p>Submodule</p>
      <dl className="mt-3 grid grid-cols-[auto_auto] gap-x-3 gap-y-1 text-left">
        {commits.map((commit, index) => (
          <Fragment key={index === 0 ? 'old' : 'new'}>
            <dt>{single ? 'Commit' : index === 0 ? 'Old commit' : 'New commit'}</dt>
            <dd title={commit} className="font-mono text-text select-text">
              {commit?.slice(0, 10) ?? 'none'}
            </dd>
          </Fragment>
        ))}
      </dl>
    </FileCard>
  );
}
