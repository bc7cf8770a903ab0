/*
 * Shows what happened to a tab's file while it had a draft, and passes the user's choice on to the
 * code that follows files. A deleted file gets no buttons, since saving is what brings it back.
 */
import type { ReactNode } from 'react';
import { decideOnChangedFile, useChangedFilesStore } from '../drafts/followFiles';
import { Button } from '../elements/Button';
import { Notice } from './Notice';

/** Says that a tab's file was changed or deleted below its draft, and asks whether the changes stay. */
export function ChangedFileNotice({ tabId, onDecided }: { tabId: string; onDecided: () => void }): ReactNode {
  // Three cases: undefined shows nothing, null means deleted, and anything truthy means changed
  // and asks for a choice.
  const changed = useChangedFilesStore((files) => files[tabId]);

  const decide = (answer: 'keepDraft' | 'takeFile') => () => {
    // The decision isn't awaited, so `onDecided` runs while it may still be under way.
    void decideOnChangedFile(tabId, answer);
    onDecided();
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
    </>
  );
}
