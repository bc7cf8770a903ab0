import type { ReactNode } from 'react';
import { BlobLoadingSkeleton } from '../../blobs/BlobLoadingSkeleton';
import { GitRepoPathContext, useGitFileBlob } from '../../git/data/queries';
import type { TabScreenProps } from '../../tabs/tabTypes';
import { Centered } from '../elements/TabFrame';
import { BinaryConflictView } from './BinaryConflictView';
import { type ConflictFile, conflictOf, useHasEdits } from './conflictTexts';
import { MergeConflictEditor } from './MergeConflictEditor';

function Conflict(conflict: ConflictFile): ReactNode {
  const current = useGitFileBlob(':2', conflict.file);
  const incoming = useGitFileBlob(':3', conflict.file);
  const working = useGitFileBlob(null, conflict.file);
  const isEdited = useHasEdits(conflict.tabId);
  const editor = <MergeConflictEditor {...conflict} />;
  if (isEdited) return editor;
  if (current.isPending || incoming.isPending || working.isPending) return <BlobLoadingSkeleton />;
  const sides = [current.data, incoming.data].filter((blob) => blob?.exists);
  if (sides.length === 0 && working.data?.exists)
    return <Centered>This file has no conflict any more.</Centered>;
  // A file that one side deleted has no markers, and would pass for resolved.
  if (sides.length === 2 && !sides.some((blob) => blob?.binary)) return editor;
  return <BinaryConflictView conflict={conflict} current={current.data} incoming={incoming.data} />;
}

export default function ConflictTab({ tab }: TabScreenProps): ReactNode {
  const conflict = conflictOf(tab);
  return (
    <GitRepoPathContext key={tab.id} value={conflict.repoPath ?? null}>
      {conflict.file ? <Conflict {...conflict} /> : <Centered>This tab names no file.</Centered>}
    </GitRepoPathContext>
  );
}
