import { CircleHelp } from 'lucide-react';
import { Tooltip } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { IconButton } from '../../../elements/Button';
import { ErrorBoundary } from '../../../elements/ErrorBoundary';

/** A block's help button. The help shows under the pointer, on a click, and when the keyboard reaches the button. */
export function BlockHelpTooltip({ helpContent }: { helpContent?: ReactNode }): ReactNode {
  const [isOpen, setOpen] = useState(false);
  if (!helpContent) return null;
  return (
    <Tooltip.Provider delayDuration={0}>
      <Tooltip.Root open={isOpen} onOpenChange={setOpen}>
        <Tooltip.Trigger asChild>
          <IconButton
            label="Help"
            className="size-5 text-syntax-tag opacity-50 hover:opacity-100 focus-visible:opacity-100"
            // The tooltip would take a press, and the click after it, as the sign to close.
            onPointerDown={(event) => event.preventDefault()}
            onClick={(event) => {
              event.preventDefault();
              event.stopPropagation();
              setOpen(true);
            }}
          >
            <CircleHelp size={12} />
          </IconButton>
        </Tooltip.Trigger>
        <Tooltip.Portal>
          <Tooltip.Content
            side="bottom"
            align="end"
            collisionPadding={8}
            // A key may show another tab while the pointer rests here.
            hideWhenDetached
            aria-label="Help"
            className="z-50"
          >
            <div className="max-h-[min(50vh,var(--radix-tooltip-content-available-height))] max-w-md overflow-y-auto rounded border border-line bg-panel p-3 text-ui text-editor-fg shadow-lg shadow-ui-shadow select-text">
              <ErrorBoundary>{helpContent}</ErrorBoundary>
            </div>
            <Tooltip.Arrow className="fill-line" />
          </Tooltip.Content>
        </Tooltip.Portal>
      </Tooltip.Root>
    </Tooltip.Provider>
  );
}
