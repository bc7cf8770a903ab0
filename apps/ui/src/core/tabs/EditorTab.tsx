/*
 * Draws one tab of a panel's bar: a button that activates it, a second button for the mouse that
 * closes it, and a thin line on the side where a dragged tab would land. It holds no state, so the
 * bar decides what is active, focused, marked or dragged, and passes that in with the drag
 * handlers. Mouse presses and drags are caught on the outer box, keys only on the inner tab
 * button. Closing, keeping and activating all leave through the imported tab actions, and the tab
 * changes its look only when new properties arrive.
 */
import type { PanelTab } from '@pelmor/contract';
import { Lock, X } from 'lucide-react';
import type { ComponentProps, KeyboardEvent, MouseEvent, ReactNode } from 'react';
import type { PanelId } from '../cache/cachedTabs';
import { shortcutLabel } from '../commands/keyboardShortcuts';
import { classes } from '../elements/classes';
import { KeyCombo } from '../elements/KeyCombo';
import { Tip } from '../elements/Tip';
import { getTabTitle, shortTabTitle } from './getTabTitle';
import { promotePendingTab } from './panelTabs';
import { getTabIcon } from './TabIcon';
import { clickTab, closePanelTab } from './tabActions';
import type { DropSide } from './useTabDragging';

interface EditorTabProps {
  panelId: PanelId;
  tab: PanelTab;
  isActive: boolean;
  /** Its panel has the focus. */
  isFocused: boolean;
  /** Where its file lies, if another tab has the same title. */
  folder: string | undefined;
  /**
   * Only one mark fits. With null the narrow slot before the icon stays but is empty, so the title
   * doesn't move when a mark comes or goes.
   */
  mark: 'locked' | 'unsaved' | null;
  isDragged: boolean;
  /** Where a tab that is dragged over this one would land. */
  dropSide: DropSide | null;
  /**
   * Spread onto the outer box ahead of this tab's own handlers, so an onMouseDown or onAuxClick
   * passed in here would be replaced.
   */
  dragging: ComponentProps<'div'>;
}

export const UnsavedDot = (): ReactNode => <span className="size-1.5 shrink-0 rounded-full bg-accent" />;

/** It closes the tab, and neither scrolls the bar nor takes the focus. */
function ignoreMiddleButton(event: MouseEvent): void {
  // Button 1 is the middle one. Only the press loses its default here; the closing follows on the
  // auxclick event.
  if (event.button === 1) event.preventDefault();
}

export function EditorTab(properties: EditorTabProps): ReactNode {
  const { panelId, tab, isActive, isFocused, folder, mark, isDragged, dropSide, dragging } = properties;
  const title = getTabTitle(tab);
  // The short title is what shows. If it differs from the full one, the button carries the full
  // one as its aria-label, so that screen readers get the whole name.
  const shortTitle = shortTabTitle(title);
  const close = () => void closePanelTab(panelId, tab.id);
  // Reached by a double click, or by Enter on the active tab, and in both cases only while the tab
  // is pending.
  const keep = () => void promotePendingTab({ panelId, tabId: tab.id });

  const press = (event: KeyboardEvent) => {
    // Enter on an inactive tab falls through to the return. The browser then clicks the button as
    // usual, which activates the tab, so a pending tab takes one Enter to activate and a second to
    // keep.
    if (event.key === 'Delete') close();
    else if (event.key === 'Enter' && isActive && tab.pending) keep();
    else return;
    // Reached only for a key that was handled. Without it, the Enter that keeps a tab would also
    // click the button.
    event.preventDefault();
  };
  /** The keyboard has the buttons below. */
  const mouse = {
    ...dragging,
    onMouseDown: ignoreMiddleButton,
    // The right button fires auxclick too, so without this check opening the menu would close the
    // tab.
    onAuxClick: (event: MouseEvent) => event.button === 1 && close(),
  };

  return (
    <div
      data-tab={tab.id}
      className={classes(
        'group relative flex max-w-[18.5em] shrink-0 items-center border-r border-border pr-1 select-none',
        !isActive && 'text-text-muted shadow-[inset_0_-1px_var(--border)] hover:bg-hover hover:text-text',
        isActive && 'bg-bg text-text',
        isActive &&
          (isFocused ? 'shadow-[inset_0_2px_var(--accent)]' : 'shadow-[inset_0_1px_var(--fg-secondary)]'),
        isDragged && 'opacity-50',
      )}
      {...mouse}
    >
      <button
        type="button"
        role="tab"
        aria-selected={isActive}
        aria-label={shortTitle === title ? undefined : title}
        aria-description={mark === 'unsaved' ? 'Unsaved changes' : mark === 'locked' ? 'Locked' : undefined}
        tabIndex={isActive ? 0 : -1}
        title={tab.source ?? title}
        className="flex h-full min-w-0 items-center gap-1.5 px-1 -outline-offset-2"
        onClick={() => void clickTab(panelId, tab)}
        onDoubleClick={() => tab.pending && keep()}
        onKeyDown={press}
      >
        <span className="flex w-2.5 shrink-0 items-center justify-center" aria-hidden>
          {mark === 'locked' && <Lock size={10} />}
          {mark === 'unsaved' && <UnsavedDot />}
        </span>
        {getTabIcon(tab)}
        <span className={classes('truncate', tab.pending && 'pr-0.5 italic')}>{shortTitle}</span>
        {folder && (
          <span className="max-w-24 min-w-10 shrink-[99999] truncate text-xs text-text-muted"> {folder}</span>
        )}
      </button>
      <Tip
        label={
          <span className="flex items-center gap-2">
            Close tab {isActive && <KeyCombo keys={shortcutLabel('CloseTab')} size="sm" />}
          </span>
        }
        side="bottom"
      >
        <button
          type="button"
          tabIndex={-1}
          // A list of tabs may hold nothing else. Keys close the tab, and so does its menu.
          aria-hidden
          aria-label={`Close ${title}`}
          className="flex size-5 shrink-0 items-center justify-center rounded opacity-0 group-hover:opacity-100 hover:bg-active hover:text-text"
          onClick={close}
        >
          <X size={13} />
        </button>
      </Tip>
      {dropSide && (
        <span
          className={classes(
            'absolute inset-y-0 z-10 w-0.5 bg-accent',
            dropSide === 'left' ? '-left-px group-first:left-0' : '-right-px group-last:right-0',
          )}
        />
      )}
    </div>
  );
}
