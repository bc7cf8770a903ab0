/*
 * Picks the view for one file, either between two versions or at a single commit. The blobs are
 * loaded first and decide between submodule, image, binary, too large and text. The contents are
 * fetched as text only in the last case, by a component that mounts then. Pelm files in the
 * rendered view go to the block views, other text to the line views.
 */
import { type ReactNode, useEffect } from 'react';
import { BinaryFileCard, SubmoduleCard, TooLargeFileCard } from '../../blobs/BinaryFileCard';
import { BlobLoadingSkeleton } from '../../blobs/BlobLoadingSkeleton';
import { classifyBlobs, type FileVersion, isTooLargeForText } from '../../blobs/classifyBlobs';
import { ImageDiff } from '../../blobs/ImageDiff';
import { ImageAtRefPane } from '../../blobs/ImagePane';
import { useGitFileAtRef, useGitFileBlob, useWorkingFileText } from '../../git/data/queries';
import { BlockDiffSkeleton } from '../blocks/BlockDiffSkeleton';
import { PelmPreview } from '../blocks/BlocksPreview';
import { PelmDiffView } from '../blocks/PelmDiffView';
import type { DiffMode, FileView } from '../elements/FileViewToggle';
import { Centered, LoadFailure, Waiting } from '../elements/TabFrame';
import { LineDiffView } from '../lines/LineDiffView';
import { ReadOnlyText } from '../lines/ReadOnlyText';
import { prepareLineDiff } from '../lines/useLineDiff';
import { isPelmFile, isSvgFile } from './fileKinds';
import { shortRef } from './shortRef';

/**
 * The two things that decide whether a file is shown as blocks, as an image or as lines.
 */
interface ShownFile {
  filePath: string;
  pelmView: FileView;
}

interface FileDiffViewProps extends ShownFile {
  baseBranch: string;
  /** Null for the working tree. */
  compareBranch: string | null;
  mode: DiffMode;
  /** The old path of a renamed file. */
  basePath?: string;
}

const showsBlocks = ({ filePath, pelmView }: ShownFile): boolean =>
  isPelmFile(filePath) && pelmView === 'rendered';

/**
 * An SVG is an image when rendered and text in the source view, where one version that is too
 * large rules out the text. Other files are classified by their blobs, whatever the switch says.
 */
function viewOf({ filePath, pelmView }: ShownFile, ...versions: FileVersion[]) {
  if (!isSvgFile(filePath) || pelmView === 'rendered') return classifyBlobs(...versions);
  return versions.some(isTooLargeForText) ? 'tooLarge' : 'text';
}

const labelsOf = ({ baseBranch, compareBranch }: FileDiffViewProps) => ({
  baseLabel: shortRef(baseBranch),
  compareLabel: shortRef(compareBranch ?? 'Working Directory'),
});

/**
 * Mounted once the blobs have proved to be text of a fit size.
 */
function TextDiffView(file: FileDiffViewProps): ReactNode {
  const { baseBranch, compareBranch, filePath, basePath = filePath, mode } = file;
  const base = useGitFileAtRef(baseBranch, basePath);
  // Hooks can't be called conditionally, so both sources of the compare side are queried and the
  // one that does not apply gets undefined.
  const atRef = useGitFileAtRef(compareBranch ?? undefined, filePath);
  const working = useWorkingFileText(compareBranch === null ? filePath : undefined);
  const compare = compareBranch === null ? working : atRef;
  // Checked before the pending state, so that a failed side shows at once while the other still
  // loads.
  const error = base.error ?? compare.error;
  if (error) return <LoadFailure title="Failed to load file" error={error} />;
  if (base.isPending || compare.isPending) {
    return showsBlocks(file) ? <BlockDiffSkeleton columns={mode === 'split' ? 2 : 1} /> : <Waiting />;
  }
  // Git may convert line ends on checkout, and every line would differ from its blob.
  const [baseContent = '', compareContent = ''] = [base.data, compare.data].map((text) =>
    compareBranch === null ? text?.replaceAll('\r\n', '\n') : (text ?? undefined),
  );
  // A version that does not exist has become an empty text by now, so all lines of an added file
  // count as added, and those of a deleted one as removed.
  const View = showsBlocks(file) ? PelmDiffView : LineDiffView;
  return <View baseContent={baseContent} compareContent={compareContent} mode={mode} {...labelsOf(file)} />;
}

/** One file between two refs, or between a ref and the working tree. */
export function FileDiffView(file: FileDiffViewProps): ReactNode {
  const { baseBranch, compareBranch, filePath, basePath = filePath, mode } = file;
  const base = useGitFileBlob(baseBranch, basePath);
  const compare = useGitFileBlob(compareBranch, filePath);
  const mayShowLines = !showsBlocks(file);
  // Starts a worker while the blobs and texts still load. The cleanup ends it if no line diff has
  // taken it, as when the file turns out to be an image.
  useEffect(() => (mayShowLines ? prepareLineDiff() : undefined), [mayShowLines]);
  if (base.isPending || compare.isPending) return <BlobLoadingSkeleton columns={mode === 'split' ? 2 : 1} />;
  const pair = { base: base.data, compare: compare.data };
  // Comes before the classification: a submodule has a commit in place of file content. One side
  // is enough, since it may have been added or removed.
  if (base.data?.commit || compare.data?.commit) return <SubmoduleCard {...pair} filePath={filePath} />;
  // Undefined unless the paths differ, so the cards mention no rename for a file that kept its
  // name.
  const renamedFrom = basePath === filePath ? undefined : basePath;
  const view = viewOf(file, base.data, compare.data);
  if (view === 'image')
    return <ImageDiff {...pair} {...labelsOf(file)} mode={mode} renamedFrom={renamedFrom} />;
  if (view === 'binary') return <BinaryFileCard {...pair} filePath={filePath} renamedFrom={renamedFrom} />;
  return view === 'tooLarge' ? (
    <TooLargeFileCard {...pair} filePath={filePath} />
  ) : (
    <TextDiffView {...file} />
  );
}

/**
 * The counterpart of TextDiffView for one version.
 */
function TextAtBranchView({ commit, ...file }: ShownFile & { commit: string }): ReactNode {
  const { data: text, isPending, error } = useGitFileAtRef(commit, file.filePath);
  if (error) return <LoadFailure title="Failed to load file" error={error} />;
  if (isPending) return showsBlocks(file) ? <BlockDiffSkeleton columns={1} /> : <Waiting />;
  // Null is an answer, not a failure: the commit has no such file. An empty file is an empty
  // string and is shown as text.
  if (text === null) return <Centered>File not found at this commit</Centered>;
  return showsBlocks(file) ? (
    <PelmPreview content={text} />
  ) : (
    <ReadOnlyText text={text} label={file.filePath} />
  );
}

/**
 * Takes the same decisions as FileDiffView, with one blob.
 */
export function FileAtBranchView({ commit, ...file }: ShownFile & { commit: string }): ReactNode {
  const { data: blob, isPending } = useGitFileBlob(commit, file.filePath);
  if (isPending) return <BlobLoadingSkeleton columns={1} />;
  // The cards are made for pairs, so the one blob is passed as both sides and marked as single.
  if (blob?.commit) return <SubmoduleCard single base={blob} compare={blob} filePath={file.filePath} />;
  const view = viewOf(file, blob);
  if (view === 'image') return <ImageAtRefPane blob={blob} label={shortRef(commit)} />;
  if (view === 'text') return <TextAtBranchView commit={commit} {...file} />;
  // With images and text handled above, binary and too large are what remains.
  const Card = view === 'binary' ? BinaryFileCard : TooLargeFileCard;
  return <Card single base={blob} compare={blob} filePath={file.filePath} />;
}
