/*
 * Stacks the notices above an editor's text, drawn from three sources: the changed-files store,
 * the editor's loading status and its highlighting status. The buttons call back into the editor,
 * whose stores then bring the next state here. Several notices can show at once.
 */
import { LoaderCircle } from 'lucide-react';
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { Button } from '../elements/Button';
import { ChangedFileNotice } from './ChangedFileNotice';
import type { FileEditor } from './code/FileEditor';
import { Notice } from './Notice';

/** What the user should know about the text below, and may have to decide. */
export function EditorNotices({ tabId, editor }: { tabId: string; editor: FileEditor }): ReactNode {
  // `progress` is compared with null below because 0 is a real value, set when loading starts. At
  // 100 the bar says "Loaded" until the editor has taken in the whole text and sets null. Only an
  // incomplete load offers another try, which empties the text and starts from the first piece; a
  // file that is too large gets the message alone.
  const { progress, problem, isIncomplete } = useStore(editor.status);
  const { isOffered, isApplying } = useStore(editor.highlighting.status);
  return (
    <>
      <ChangedFileNotice tabId={tabId} onDecided={() => editor.view.focus()} />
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
