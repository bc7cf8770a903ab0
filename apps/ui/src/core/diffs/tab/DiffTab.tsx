/*
 * Shows a diff tab in one of two forms, chosen from the tab's meta: a single file, or the
 * comparison of two refs with a list of their changed files. Both take their view switches from
 * useViewSwitches and leave the content to FileDiffView or FileAtBranchView. The repo path goes
 * down through a context, so the views below do not pass it along.
 */
import { ArrowRight, File, GitBranch } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { ResizableHandle, ResizablePanel, ResizablePanelGroup } from '../../elements/Resizable';
import type { DiffTabMeta } from '../../git/data/gitTabs';
import { GitRepoPathContext, useGitBranchDiff, useGitFileBlob } from '../../git/data/queries';
import { counted } from '../../helpers/counted';
import type { TabScreenProps } from '../../tabs/tabTypes';
import { type DiffMode, DiffModeToggle, type FileView, FileViewToggle } from '../elements/FileViewToggle';
import { Centered, LoadFailure, TabFrame, Waiting } from '../elements/TabFrame';
import { ChangedFileList } from './ChangedFileList';
import { FileAtBranchView, FileDiffView } from './FileDiffView';
import { hasRenderedView } from './fileKinds';
import { shortRef } from './shortRef';

/** How a file is shown, and the switches for that. */
function useViewSwitches(filePath = '', hasModes = true) {
  const [mode, setMode] = useState<DiffMode>('split');
  const [pelmView, setPelmView] = useState<FileView>('rendered');
  // Built here but placed by the caller in its header, while the values they set go to the view.
  // The rendered or source switch appears just for files that have a rendered view.
  const switches = (
    <div className="ml-auto flex gap-2">
      {hasRenderedView(filePath) && <FileViewToggle value={pelmView} onChange={setPelmView} />}
      {hasModes && <DiffModeToggle value={mode} onChange={setMode} />}
    </div>
  );
  return { mode, pelmView, switches };
}

function SingleFile({
  baseBranch,
  compareBranch,
  filePath,
  basePath,
  viewOnly,
}: DiffTabMeta & { filePath: string }): ReactNode {
  // A file that is only viewed has no second version, so the choice between split and unified is
  // left out.
  const { switches, mode, pelmView } = useViewSwitches(filePath, !viewOnly);
  // Once its commit is made, the base has a renamed file by its new path.
  const { data: renamed } = useGitFileBlob(basePath ? baseBranch : undefined, filePath);
  const header = (
    <>
      <File size={14} className="shrink-0 text-text-muted" />
      <p title={filePath} className="min-w-16 flex-1 truncate font-mono text-sm select-text">
        {filePath}
      </p>
      {switches}
    </>
  );
  // Unless viewOnly is set, the file is compared with the working tree, which is what null stands
  // for, whatever compareBranch the meta has. The old path is dropped once the base has the file
  // under its new one.
  return (
    <TabFrame header={header}>
      {viewOnly ? (
        <FileAtBranchView commit={compareBranch} filePath={filePath} pelmView={pelmView} />
      ) : (
        <FileDiffView
          baseBranch={baseBranch}
          compareBranch={null}
          filePath={filePath}
          basePath={renamed?.exists ? undefined : basePath}
          mode={mode}
          pelmView={pelmView}
        />
      )}
    </TabFrame>
  );
}

function RefComparison({ baseBranch, compareBranch, filePath }: DiffTabMeta): ReactNode {
  const { data: diff, isLoading, error } = useGitBranchDiff(baseBranch, compareBranch);
  // The tab's path is just the first choice; after that the list decides.
  const [chosen, choose] = useState(filePath);
  // If the chosen file is no longer in the diff after a refresh, the first one takes its place. An
  // empty diff leaves this undefined.
  const file = diff?.files.find(({ path }) => path === chosen) ?? diff?.files[0];
  // The switches follow the file shown, but the chosen mode and view stay when another file is
  // selected.
  const { switches, ...view } = useViewSwitches(file?.path);
  if (isLoading) return <Waiting />;
  // An error wins over a diff that an earlier load has left.
  if (!diff || error) return <LoadFailure title="No diff data available" error={error} />;
  const { files, insertions, deletions } = diff.summary;
  const header = (
    <>
      <GitBranch size={14} className="shrink-0 text-text-muted" />
      <span title={baseBranch} className="max-w-50 truncate font-mono text-sm text-accent">
        {shortRef(baseBranch)}
      </span>
      <ArrowRight size={12} className="shrink-0 text-text-muted" />
      <span title={compareBranch} className="max-w-50 truncate font-mono text-sm text-vcs-added">
        {shortRef(compareBranch)}
      </span>
      <span className="ml-2 text-sm text-text-muted">{counted(files, 'file')}</span>
      {insertions > 0 && <span className="text-sm text-vcs-added">+{insertions}</span>}
      {deletions > 0 && <span className="text-sm text-vcs-removed">-{deletions}</span>}
      {switches}
    </>
  );
  // FileDiffView is keyed by path, so another file starts with fresh state and not with that of
  // the one before.
  return (
    <TabFrame header={header}>
      <ResizablePanelGroup>
        {/* In a small window, the two versions need the room. */}
        <ResizablePanel defaultSize={innerWidth < 1100 ? '20%' : '30%'} minSize={80} maxSize="60%">
          <ChangedFileList files={diff.files} selected={file?.path} onSelect={choose} />
        </ResizablePanel>
        <ResizableHandle aria-label="Resize file list" className="bg-border" />
        <ResizablePanel maxSize="90%">
          {file ? (
            <FileDiffView
              key={file.path}
              baseBranch={baseBranch}
              compareBranch={compareBranch}
              filePath={file.path}
              basePath={file.oldPath ?? undefined}
              {...view}
            />
          ) : (
            <Centered>
              <File size={36} strokeWidth={1.25} /> Select a file to view diff
            </Centered>
          )}
        </ResizablePanel>
      </ResizablePanelGroup>
    </TabFrame>
  );
}

export default function DiffTab({ tab }: TabScreenProps): ReactNode {
  // A tab without meta ends up in the comparison, with its refs undefined.
  const meta = (tab.meta ?? {}) as DiffTabMeta;
  const { filePath, viewOnly, isWorkingDirectory, baseBranch, compareBranch } = meta;
  // Needs a path, both refs and one of the two flags. A path with both refs but no flag opens the
  // comparison with that file selected.
  const isSingle = filePath && baseBranch && compareBranch && (viewOnly || isWorkingDirectory);
  // The key gives each tab its own state. Without it, React would carry the mode and the chosen
  // file over to the next tab shown in this place.
  return (
    <GitRepoPathContext key={tab.id} value={meta.repoPath ?? null}>
      {isSingle ? <SingleFile {...meta} filePath={filePath} /> : <RefComparison {...meta} />}
    </GitRepoPathContext>
  );
}
