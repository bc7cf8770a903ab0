/*
 * Shows the given plugin actions in a popover behind a button with three dots. The caller has
 * already picked those that apply; each is a component that gets the tab and draws its own row.
 * The row is also the popover's close element, so a click on an action closes the menu as well. An
 * action that throws while rendering leaves an empty row, and the others stay usable.
 */
import type { TabContent } from '@pelmor/contract';
import { Ellipsis } from 'lucide-react';
import { Popover } from 'radix-ui';
import type { ReactNode } from 'react';
import type { EditorAction } from '../../plugins/usePluginStore';
import { IconButton } from '../elements/Button';
import { classes } from '../elements/classes';
import { ErrorBoundary } from '../elements/ErrorBoundary';
import { menuClasses } from '../elements/menuClasses';
import { Tip } from '../elements/Tip';

interface EditorActionsMenuProps {
  /**
   * Shown in this order; each `id` serves as a React key, so it must be unique here.
   */
  actionsToDisplay: EditorAction[];
  tab: TabContent;
}

/** What plugins can do with a request document. */
export function EditorActionsMenu({ actionsToDisplay, tab }: EditorActionsMenuProps): ReactNode {
  // Without actions the button goes too, since it would open an empty panel.
  if (actionsToDisplay.length === 0) return null;
  return (
    <Popover.Root>
      <Tip label="Actions" side="bottom" align="end">
        <Popover.Trigger asChild>
          <IconButton label="Actions" className="data-[state=open]:bg-active">
            <Ellipsis size={14} />
          </IconButton>
        </Popover.Trigger>
      </Tip>
      <Popover.Portal>
        <Popover.Content
          align="end"
          sideOffset={4}
          collisionPadding={6}
          className={classes(menuClasses.panel, 'w-48')}
        >
          {actionsToDisplay.map(({ id, component: Action }) => (
            <Popover.Close key={id} asChild>
              <div className="rounded hover:bg-menu-hover">
                <ErrorBoundary fallback={null}>
                  <Action tab={tab} />
                </ErrorBoundary>
              </div>
            </Popover.Close>
          ))}
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
