import { useSyncExternalStore } from 'react';
import { getResponsePanelPosition, useResponsePanelPosition } from './responsePanelPosition';
import { usePanelStore } from './usePanelStore';

/** No room for an editor between the left panel and the responses. */
const narrowWindow = () => window.matchMedia('(width < 44rem)');

function followWidth(onChange: () => void): () => void {
  const query = narrowWindow();
  query.addEventListener('change', onChange);
  return () => query.removeEventListener('change', onChange);
}

export const useIsNarrowWindow = (): boolean =>
  useSyncExternalStore(followWidth, () => narrowWindow().matches);

/** In a narrow window the responses beside the editor take the place of the left panel while they are open. */
export function useIsLeftPanelShown(): boolean {
  const isNarrow = useIsNarrowWindow();
  const { position } = useResponsePanelPosition();
  return usePanelStore(
    ({ leftPanelOpen, rightPanelOpen }) =>
      leftPanelOpen && !(isNarrow && position === 'right' && rightPanelOpen),
  );
}

const isCovered = (): boolean =>
  narrowWindow().matches && getResponsePanelPosition() === 'right' && usePanelStore.getState().rightPanelOpen;

export function showLeftPanel(): void {
  const { openLeftPanel, closeRightPanel } = usePanelStore.getState();
  if (isCovered()) closeRightPanel();
  openLeftPanel();
}

export function toggleLeftPanel(): void {
  const { leftPanelOpen, closeLeftPanel } = usePanelStore.getState();
  if (leftPanelOpen && !isCovered()) closeLeftPanel();
  else showLeftPanel();
}
