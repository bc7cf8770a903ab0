import { Outlet } from '@tanstack/react-router';
import type { ReactNode } from 'react';
import { PluginProvider } from '../../plugins/host/PluginProvider';
import { useCommandKeys } from '../commands/useCommandKeys';
import { HelpModal } from '../elements/HelpModal';
import { OverlayLayer } from '../elements/lateOverlay';
import { TipLayer } from '../elements/TipLayer';
import { useAppState } from '../project/useAppState';
import { Slot } from '../slots/Slot';

/** Holds the window back until its state is known. */
function AppStateGate({ children }: { children: ReactNode }): ReactNode {
  const { data, error } = useAppState();
  if (data) return children;
  // Without the state nothing can be shown; the error screen has the reason and a way to try again.
  if (error) throw error;
  return null;
}

/** What every screen of the window stands in. */
export function RootRouteComponent(): ReactNode {
  useCommandKeys();
  return (
    <AppStateGate>
      <PluginProvider>
        <Outlet />
        <Slot name="window" />
        <HelpModal />
        <OverlayLayer />
        <TipLayer />
      </PluginProvider>
    </AppStateGate>
  );
}
