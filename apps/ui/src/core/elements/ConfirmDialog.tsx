import { shorten } from '@pelmor/engine';
import { TriangleAlert } from 'lucide-react';
import { Dialog } from 'radix-ui';
import type { ReactNode } from 'react';
import { Button } from './Button';
import { classes } from './classes';
import { overlayClasses, useReturnedFocus } from './Dialog';

interface ConfirmDialogProps {
  title?: string;
  message: ReactNode;
  confirmLabel?: string;
  cancelLabel?: string;
  variant?: 'accent' | 'danger';
  onConfirm: () => void;
  onCancel: () => void;
}

/** Asks before something that can't be taken back. Mount it to ask; it goes when its caller removes it. */
export function ConfirmDialog({
  title,
  message,
  confirmLabel = 'OK',
  cancelLabel = 'Cancel',
  variant = 'accent',
  onConfirm,
  onCancel,
}: ConfirmDialogProps): ReactNode {
  const returnedFocus = useReturnedFocus();
  return (
    <Dialog.Root open onOpenChange={(open) => open || onCancel()}>
      <Dialog.Portal>
        <Dialog.Overlay className={classes(overlayClasses, 'z-60')} />
        <Dialog.Content
          aria-describedby={undefined}
          {...returnedFocus}
          className="fixed top-1/2 left-1/2 z-60 w-80 -translate-1/2 rounded-md border border-border bg-modal-bg shadow-xl shadow-ui-shadow outline-none"
        >
          <div className="flex gap-3 p-4">
            {variant === 'danger' && (
              <TriangleAlert size={18} className="mt-px shrink-0 text-icon-error" aria-hidden />
            )}
            <div className="min-w-0 break-words">
              <Dialog.Title className={title ? 'font-semibold' : 'sr-only'}>
                {title ?? 'Confirm'}
              </Dialog.Title>
              <div className={title ? 'mt-1 text-text-muted' : 'text-text'}>
                {typeof message === 'string' ? shorten(message) : message}
              </div>
            </div>
          </div>
          <div className="flex justify-end gap-2 border-t border-border p-3">
            <Button onClick={onCancel}>{cancelLabel}</Button>
            <Button look="primary" onClick={onConfirm}>
              {confirmLabel}
            </Button>
          </div>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

type ConfirmDeleteDialogProps = Pick<ConfirmDialogProps, 'message' | 'onConfirm' | 'onCancel'>;

export function ConfirmDeleteDialog(properties: ConfirmDeleteDialogProps): ReactNode {
  return <ConfirmDialog title="Confirm deletion" confirmLabel="Delete" variant="danger" {...properties} />;
}
