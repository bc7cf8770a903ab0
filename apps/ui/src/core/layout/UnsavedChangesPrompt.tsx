import type { ReactNode } from 'react';
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '../elements/AlertDialog';
import { Button } from '../elements/Button';
import { resolveUnsavedPrompt, useUnsavedPromptStore } from '../tabs/useUnsavedPromptStore';

export function UnsavedChangesPrompt(): ReactNode {
  const request = useUnsavedPromptStore((store) => store.request);
  if (!request) return null;
  const { title, locked } = request;
  return (
    <AlertDialog open onOpenChange={(open) => open || resolveUnsavedPrompt('cancel')}>
      <AlertDialogContent className="max-w-md">
        <AlertDialogHeader>
          <AlertDialogTitle>{locked ? 'Project Locked' : 'Unsaved Changes'}</AlertDialogTitle>
          <AlertDialogDescription className="text-ui text-text">
            {locked
              ? `Discard unsaved changes to ${title}?`
              : `Do you want to save changes made to ${title}?`}
          </AlertDialogDescription>
        </AlertDialogHeader>
        <p className="text-text-muted">
          {locked
            ? "The project is locked, so these changes can't be saved. Closing the tab will discard them."
            : "Your changes will be lost if you don't save them."}
        </p>
        <AlertDialogFooter>
          <Button onClick={() => resolveUnsavedPrompt('cancel')}>Cancel</Button>
          <Button look={locked ? 'primary' : 'secondary'} onClick={() => resolveUnsavedPrompt('discard')}>
            {locked ? 'Discard' : "Don't Save"}
          </Button>
          {!locked && (
            <Button look="primary" onClick={() => resolveUnsavedPrompt('save')}>
              Save
            </Button>
          )}
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
