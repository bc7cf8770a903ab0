/*
 * Draws the buttons that plugins have put in the plugin store, one component for each bar and one
 * instance for each side. A click goes through runCommand under the item's id, so a failing plugin
 * action is handled there and not in the button.
 */
import type { ReactNode } from 'react';
import { usePluginStore } from '../../plugins/usePluginStore';
import { runCommand } from '../commands/runCommand';
import { IconButton } from '../elements/Button';
import { ErrorBoundary } from '../elements/ErrorBoundary';
import { renderStatusIcon } from '../elements/NamedIcon';
import { StatusButton } from '../layout/StatusButton';

/** Why it failed is told. */
const run = (id: string, label: string | undefined, action: () => unknown) =>
  runCommand({ name: id, label: label || id, action });

interface SideProps {
  side: 'left' | 'right';
}

export function PluginTitleBarItems({ side }: SideProps): ReactNode {
  // An item without a position goes to the right. The filter stays outside the selector, because a
  // selector that builds a new array would look like a change to the store hook every time. Each
  // item has its own boundary, so an icon that throws while rendering takes away only its own
  // button.
  return usePluginStore((store) => store.topBarItems)
    .filter(({ position = 'right' }) => position === side)
    .map(({ id, icon: Icon, tooltip, onClick }) => (
      <ErrorBoundary key={id} fallback={null}>
        <IconButton
          label={tooltip ?? id}
          title={tooltip}
          className="no-drag"
          onClick={() => void run(id, tooltip, onClick)}
        >
          <Icon size={14} />
        </IconButton>
      </ErrorBoundary>
    ));
}

export function PluginStatusBarItems({ side }: SideProps): ReactNode {
  // No default side is set here, unlike in the title bar: an item is shown only where its position
  // equals the side.
  return usePluginStore((store) => store.statusBarItems)
    .filter(({ position }) => position === side)
    .map(({ id, icon, label, tooltip, onClick }) => (
      <ErrorBoundary key={id} fallback={null}>
        <StatusButton
          tip={tooltip}
          icon={renderStatusIcon(icon)}
          onClick={() => void run(id, label ?? tooltip, onClick)}
        >
          {label}
        </StatusButton>
      </ErrorBoundary>
    ));
}
