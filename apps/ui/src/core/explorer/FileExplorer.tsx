/*
 * Chooses what the explorer shows from the active project, the query for its file tree and the
 * root kept in the explorer store. An effect hands the query's answer to showTree, and rows are
 * drawn once the store's root has the same path as that answer, so one project's rows don't appear
 * under another. No project, an error and an unreadable folder are dealt with first, in that
 * order.
 */
import { LoaderCircle } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { Button } from '../elements/Button';
import { ProgressBar } from '../elements/ProgressBar';
import { useFileTree } from '../file-system/projectFiles';
import { useActiveProject } from '../project/useAppState';
import { useActiveDocumentTab } from '../tabs/usePanelTabs';
import { ExplorerHeader } from './ExplorerHeader';
import { ExplorerTree } from './ExplorerTree';
import { showTree } from './folders';
import { NoProjectView } from './NoProjectView';
import { useDeleteKey } from './useDeleteKey';
import { useExplorerStore } from './useExplorerStore';
import { useReveal } from './useReveal';

function Files(): ReactNode {
  const project = useActiveProject();
  const { data: tree, dataUpdatedAt, error, refetch } = useFileTree();
  const root = useExplorerStore((store) => store.root);
  const isRootOpen = useExplorerStore((store) => store.isRootOpen);
  const activeFile = useActiveDocumentTab().data?.source ?? null;
  useReveal(activeFile);

  // An answer that is the same may still stand for folders that changed below.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    if (tree) showTree(tree);
  }, [tree, dataUpdatedAt]);
  // With the root cleared, the check further down shows the spinner until a root is set again,
  // even if the same project comes back.
  useEffect(() => {
    if (!project) useExplorerStore.setState({ root: null });
  }, [project]);

  if (!project) return <NoProjectView missing={null} />;
  if (error) {
    return (
      <div role="alert" className="flex flex-col items-start gap-3 p-4">
        <p>The project's files could not be read.</p>
        <p className="text-sm text-text-muted select-text">{error.message}</p>
        <Button onClick={() => void refetch()}>Try again</Button>
      </div>
    );
  }
  if (tree === null) return <NoProjectView missing={project} />;
  // While there is no answer yet and no root, both paths are undefined and count as equal, so the
  // second test is what keeps the spinner up.
  if (root?.path !== tree?.path || !root) {
    return (
      <div role="status" aria-label="Loading files" className="flex justify-center p-6 text-text-muted">
        <LoaderCircle size={18} className="animate-spin" />
      </div>
    );
  }
  // The root's path is the tree's key: another project mounts a fresh tree, whose marked row and
  // slot count start anew.
  return (
    <div className="flex h-full flex-col">
      <ExplorerHeader root={root} />
      <div className="min-h-0 flex-1">
        {isRootOpen && <ExplorerTree key={root.path} root={root.path} activeFile={activeFile} />}
      </div>
    </div>
  );
}

/** The project's files, as they are on disk and in git. */
export function FileExplorer(): ReactNode {
  const isBusy = useExplorerStore((store) => store.isDeleting || store.isExpandingAll);
  useDeleteKey();
  return (
    <div className="relative h-full">
      {isBusy && <ProgressBar label="Working" />}
      <Files />
    </div>
  );
}
