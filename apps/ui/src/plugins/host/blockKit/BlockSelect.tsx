/*
 * Draws a dropdown for one value out of a map of labels, or just the label's text when it is
 * read-only. Choosing an item only notes its key in a ref. The change is reported once the menu
 * has closed and is about to give the focus back, so that onChange can move the focus and have it
 * stay there.
 */
import type { BlockSelectProps } from '@pelmor/sdk/ui';
import { Check, ChevronDown } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import { type ReactNode, useRef } from 'react';
import { BlockAction } from '../../../core/editors/pelmor/blocks/BlockAction';
import { classes } from '../../../core/elements/classes';
import { menuClasses } from '../../../core/elements/menuClasses';

export function BlockSelect({ label, value, options, readOnly, onChange }: BlockSelectProps): ReactNode {
  const chosen = useRef<string>(null);
  const trigger = useRef<HTMLButtonElement>(null);
  // A value without a label is shown as it stands. The own-property test keeps a value such as
  // "toString" from finding an inherited member.
  const shown = Object.hasOwn(options, value) ? options[value] : value;
  if (readOnly) return <span className="px-1.5">{shown}</span>;

  // The menu would take the focus back from where `onChange` puts it.
  const onClosed = (event: Event) => {
    // Closed without a choice: the menu returns the focus in its usual way and onChange isn't
    // called.
    if (chosen.current === null) return;
    event.preventDefault();
    // The trigger gets the focus first, so that it has a place even when onChange moves it
    // nowhere.
    trigger.current?.focus();
    onChange(chosen.current);
    // Without this reset, the next close without a choice would report the old one again.
    chosen.current = null;
  };
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>
        <BlockAction ref={trigger} aria-label={`${label}: ${shown}`}>
          {shown}
          <ChevronDown size={12} />
        </BlockAction>
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          align="end"
          sideOffset={4}
          collisionPadding={8}
          className={classes(menuClasses.panel, 'max-h-(--radix-dropdown-menu-content-available-height)')}
          onCloseAutoFocus={onClosed}
        >
          <DropdownMenu.RadioGroup value={value}>
            {Object.entries(options).map(([option, text]) => (
              <DropdownMenu.RadioItem
                key={option}
                value={option}
                className={menuClasses.row}
                onSelect={() => {
                  chosen.current = option;
                }}
              >
                {text}
                <DropdownMenu.ItemIndicator className="ml-auto">
                  <Check size={14} />
                </DropdownMenu.ItemIndicator>
              </DropdownMenu.RadioItem>
            ))}
          </DropdownMenu.RadioGroup>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
