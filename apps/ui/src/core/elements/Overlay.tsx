import { X } from 'lucide-react';
import { Dialog } from 'radix-ui';
import { type ReactNode, useRef } from 'react';
import { IconButton } from './Button';
import { classes } from './classes';
import { useReturnedFocus } from './Dialog';

export interface OverlayProps {
  icon?: ReactNode;
  title: string;
  /** Beside the title. */
  header?: ReactNode;
  subtitle?: string;
  /** The title is only read out; the content says how to leave. */
  hasNoHeading?: boolean;
  /** Room for two columns, and a button to close it. */
  isLarge?: boolean;
  footer?: ReactNode;
  /** Escape goes there, instead of closing. */
  onBack?: () => void;
  onClose: (by: 'escape' | 'backdrop' | 'button') => void;
  children: ReactNode;
}

export const overlayFieldClasses =
  'h-10 w-full min-w-0 bg-transparent px-3 outline-none placeholder:text-text-muted';

const firstField = (box: HTMLElement | null) =>
  box?.querySelector<HTMLInputElement | HTMLTextAreaElement>('input:not([type=radio]), textarea');

/** A box in the upper part of the dimmed window. Its first field gets the focus, and what had it gets it back. */
export function Overlay(properties: OverlayProps): ReactNode {
  const { icon, title, header, subtitle, hasNoHeading, isLarge, footer, onBack, onClose, children } =
    properties;
  const box = useRef<HTMLDivElement>(null);
  const returnedFocus = useReturnedFocus();
  return (
    // A modal one restyles the whole page below it, which takes long above a large document.
    <Dialog.Root open modal={false}>
      <Dialog.Portal>
        <div
          aria-hidden
          className="pointer-events-auto fixed inset-0 z-40 bg-black/45"
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onClose('backdrop')}
        />
        <Dialog.Content
          ref={box}
          aria-modal
          aria-describedby={undefined}
          className={classes(
            isLarge ? 'max-w-4xl' : 'max-w-2xl',
            '[@media(height<320px)]:top-[2%] [@media(height<320px)]:max-h-[96%]',
            'fixed top-[12%] left-1/2 z-40 flex max-h-[84%] w-[calc(100%-2rem)] -translate-x-1/2 flex-col overflow-hidden rounded-md border border-border bg-modal-bg shadow-xl shadow-ui-shadow outline-none',
          )}
          {...returnedFocus}
          onOpenAutoFocus={(event) => {
            returnedFocus.onOpenAutoFocus();
            const field = firstField(event.target as HTMLElement);
            if (!field) return;
            event.preventDefault();
            field.focus();
            field.select();
          }}
          onFocusOutside={({ target }) => {
            // An editor that has just loaded takes the focus; a dialog or menu above this one may keep it.
            if ((target as Element).closest('[role=dialog], [role=alertdialog], [role=menu], [role=listbox]'))
              return;
            (firstField(box.current) ?? box.current)?.focus();
          }}
          onEscapeKeyDown={(event) => {
            event.stopPropagation();
            event.preventDefault();
            if (onBack) onBack();
            else onClose('escape');
          }}
          onMouseDown={({ target, nativeEvent }) => {
            // Typing goes on in the field, whatever is clicked.
            if (!(target as Element).closest('input, textarea, select, .select-text'))
              nativeEvent.preventDefault();
          }}
        >
          <div
            className={classes(
              'shrink-0 border-b border-border px-3 text-text-muted',
              hasNoHeading && 'hidden',
            )}
          >
            <div className="flex h-9 items-center gap-2">
              {icon}
              <Dialog.Title className="truncate font-medium text-text">{title}</Dialog.Title>
              {header}
              <span className="ml-auto shrink-0 text-xs">ESC to {onBack ? 'go back' : 'close'}</span>
              {isLarge && (
                <IconButton label="Close" className="-mr-1" onClick={() => onClose('button')}>
                  <X size={14} />
                </IconButton>
              )}
            </div>
            {subtitle && (
              <p className="-mt-1.5 truncate pb-2 text-xs [@media(height<320px)]:hidden">{subtitle}</p>
            )}
          </div>
          {children}
          {footer && (
            <div className="flex min-h-7 shrink-0 flex-wrap items-center gap-x-4 border-t border-border px-3 py-1 text-xs text-text-muted">
              {footer}
            </div>
          )}
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

/** Why something in an overlay failed. */
export function OverlayProblem({ children }: { children: ReactNode }): ReactNode {
  return (
    <p role="alert" className="px-3 py-2 text-sm wrap-anywhere text-error select-text">
      {children}
    </p>
  );
}
