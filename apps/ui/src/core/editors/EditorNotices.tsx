import { LoaderCircle, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { decideOnChangedFile, useChangedFilesStore } from '../drafts/followFiles';
import { Button } from '../elements/Button';
import type { FileEditor } from './code/FileEditor';

interface NoticeProps {
  children: ReactNode;
  /** What the user can do about it. */
  actions?: ReactNode;
  isWarning?: boolean;
}

function Notice({ children, actions, isWarning = false }: NoticeProps): ReactNode {
  return (
    <div
      role={isWarning ? 'alert' : 'status'}
      className="flex min-h-9 shrink-0 flex-wrap items-center gap-x-3 gap-y-1.5 border-b border-border bg-surface px-3 py-1"
    >
      {isWarning && <TriangleAlert size={14} className="shrink-0 text-warning" />}
      <p className="min-w-40 flex-1 select-text">{children}</p>
      {actions && <div className="flex flex-wrap gap-1.5">{actions}</div>}
    </div>
  );
}

/** What the user should know about the text below, and may have to decide. */
export function EditorNotices({ tabId, editor }: { tabId: string; editor: FileEditor }): ReactNode {
  const { progress, problem, isIncomplete } = useStore(editor.status);
  const { isOffered, isApplying } = useStore(editor.highlighting.status);
  const changed = useChangedFilesStore((files) => files[tabId]);

  const decide = (answer: 'keepDraft' | 'takeFile') => () => {
    void decideOnChangedFile(tabId, answer);
    editor.view.focus();
  };
  return (
    <>
      {changed === null && <Notice isWarning>This file has been deleted. Saving brings it back.</Notice>}
      {changed && (
        <Notice
          isWarning
          actions={
            <>
              <Button onClick={decide('keepDraft')}>Keep My Changes</Button>
              <Button onClick={decide('takeFile')}>Take the File's Text</Button>
            </>
          }
        >
          Another program changed this file while you were editing it. Nothing is saved until you choose.
        </Notice>
      )}
      {problem && (
        <Notice isWarning actions={isIncomplete && <Button onClick={() => editor.load()}>Try Again</Button>}>
          {problem}
        </Notice>
      )}
      {progress !== null && (
        <div role="progressbar" aria-valuenow={progress} aria-label="Loading" className="relative shrink-0">
          <Notice>{progress < 100 ? `Loading… ${progress}%` : 'Loaded'}</Notice>
          <div className="absolute bottom-0 left-0 h-0.5 bg-accent" style={{ width: `${progress}%` }} />
        </div>
      )}
      {isOffered && (
        <Notice
          actions={
            <Button onClick={() => void editor.highlighting.applyToLargeFile(editor.view)}>
              Enable highlighting & linting
            </Button>
          }
        >
          File loaded. Syntax highlighting and linting are off for performance.
        </Notice>
      )}
      {isApplying && (
        <Notice>
          <LoaderCircle size={13} className="mr-1.5 inline animate-spin" />
          Applying highlighting & linting…
        </Notice>
      )}
    </>
  );
}
