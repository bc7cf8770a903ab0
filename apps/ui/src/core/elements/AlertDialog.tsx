import { Dialog as Primitive } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { Button } from './Button';
import { DialogContent } from './Dialog';

// A question: read out as an alert, and without a close button, since each way out is an answer.

export {
  Dialog as AlertDialog,
  DialogDescription as AlertDialogDescription,
  DialogFooter as AlertDialogFooter,
  DialogHeader as AlertDialogHeader,
  DialogTitle as AlertDialogTitle,
} from './Dialog';

export const AlertDialogContent = (properties: ComponentProps<typeof DialogContent>): ReactNode => (
  <DialogContent role="alertdialog" datatype="no-close" {...properties} />
);

export const AlertDialogCancel = (properties: ComponentProps<typeof Button>): ReactNode => (
  <Primitive.Close asChild>
    <Button {...properties} />
  </Primitive.Close>
);
