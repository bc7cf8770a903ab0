/*
 * Draws a dropdown button that names the current extension category and lets the user pick
 * another. The choice belongs to the parent: it comes in as `category`, a pick goes out through
 * `onChange`, and the label changes only once the parent passes the new value back. The rows are
 * built from the `categories` table, so an entry added there shows up here too, in the table's
 * order.
 */
import { Check, ChevronDown } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import type { ReactNode } from 'react';
import { Button } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { menuClasses } from '../../elements/menuClasses';
import { type CategoryId, categories } from './categories';

interface ExtensionCategoryMenuProps {
  category: CategoryId;
  onChange: (category: CategoryId) => void;
}

export function ExtensionCategoryMenu({ category, onChange }: ExtensionCategoryMenuProps): ReactNode {
  // The lookup needs no fallback, since the table's type demands an entry for each id.
  // `<current.icon>` works as a tag because JSX reads a dotted name as a component.
  const current = categories[category];
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>
        <Button className="w-full px-2">
          <current.icon size={14} className="shrink-0 text-text-muted" />
          <span className="flex-1 truncate text-left">{current.label}</span>
          <ChevronDown size={14} className="shrink-0 text-text-muted" />
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          align="start"
          sideOffset={2}
          className={classes(menuClasses.panel, 'w-(--radix-dropdown-menu-trigger-width)')}
        >
          <DropdownMenu.RadioGroup value={category} onValueChange={(id) => onChange(id as CategoryId)}>
            {Object.entries(categories).map(([id, { label, icon: Icon }]) => (
              <DropdownMenu.RadioItem
                key={id}
                value={id}
                className={classes(menuClasses.row, id === category && 'text-accent')}
              >
                <Icon size={14} />
                <span className="flex-1">{label}</span>
                {id === category && <Check size={14} />}
              </DropdownMenu.RadioItem>
            ))}
          </DropdownMenu.RadioGroup>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
