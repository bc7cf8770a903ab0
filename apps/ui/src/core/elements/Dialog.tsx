import { X } from 'lucide-react';
import { Dialog as Primitive } from 'radix-ui';
import { type ComponentProps, type ReactNode, useRef } from 'react';
import { focusMainPanel } from '../focus/focusMainPanel';
import { classes } from './classes';

export const overlayClasses =
  'fixed inset-0 z-40 bg-black/45 data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in';
export const dialogClasses =
  'fixed top-1/2 left-1/2 z-40 grid max-h-[85vh] w-[calc(100%-2rem)] max-w-lg -translate-1/2 gap-4 overflow-auto rounded-md border border-border bg-modal-bg p-5 shadow-xl shadow-ui-shadow outline-none data-[state=closed]:animate-box-out data-[state=open]:animate-box-in';

/** Give it `open` and `onOpenChange`; it calls back with false when the user dismisses it. */
export const Dialog = Primitive.Root;

export function DialogOverlay({
  className,
  ...properties
}: ComponentProps<typeof Primitive.Overlay>): ReactNode {
  return <Primitive.Overlay className={classes(overlayClasses, className)} {...properties} />;
}

/** For the content of a dialog that no trigger opened: the keyboard goes back to where it was. */
export function useReturnedFocus() {
  const before = useRef<Element | null>(null);
  return {
    onOpenAutoFocus: () => {
      before.current = document.activeElement;
    },
    onCloseAutoFocus: (event: Event) => {
      event.preventDefault();
      // What the answer led to may have taken it already.
      if (document.activeElement !== document.body) return;
      if (before.current instanceof HTMLElement) before.current.focus();
      if (document.activeElement === document.body) focusMainPanel();
    },
  };
}

/** With `datatype` set, it has no close button, and its caller offers a way out. */
export function DialogContent({
  className,
  overlayClassName,
  children,
  ...properties
}: ComponentProps<typeof Primitive.Content> & { overlayClassName?: string }): ReactNode {
  const returnedFocus = useReturnedFocus();
  return (
    <Primitive.Portal>
      <DialogOverlay className={overlayClassName} />
      <Primitive.Content className={classes(dialogClasses, className)} {...returnedFocus} {...properties}>
        {children}
        {!properties.datatype && (
          <Primitive.Close className="absolute top-3 right-3 rounded p-1 text-text-muted hover:bg-hover hover:text-text">
            <X size={15} />
            <span className="sr-only">Close</span>
          </Primitive.Close>
        )}
      </Primitive.Content>
    </Primitive.Portal>
  );
}

export function DialogHeader({ className, ...properties }: ComponentProps<'div'>): ReactNode {
  return (
    <div className={classes('flex flex-col gap-1.5 text-center sm:text-left', className)} {...properties} />
  );
}

export function DialogFooter({ className, ...properties }: ComponentProps<'div'>): ReactNode {
  return (
    <div
      className={classes('flex flex-col-reverse gap-2 sm:flex-row sm:justify-end', className)}
      {...properties}
    />
  );
}

export function DialogTitle({ className, ...properties }: ComponentProps<typeof Primitive.Title>): ReactNode {
  return <Primitive.Title className={classes('text-lg font-semibold', className)} {...properties} />;
}

export function DialogDescription({
  className,
  ...properties
}: ComponentProps<typeof Primitive.Description>): ReactNode {
  return <Primitive.Description className={classes('text-sm text-text-muted', className)} {...properties} />;
}
