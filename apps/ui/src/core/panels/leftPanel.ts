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
const isCovered = (): boolean =>
  narrowWindow().matches && getResponsePanelPosition() === 'right' && usePanelStore.getState().rightPanelOpen;

export function useIsLeftPanelShown(): boolean {
  // Both may cover or uncover it.
  useIsNarrowWindow();
  useResponsePanelPosition();
  return usePanelStore(({ leftPanelOpen }) => leftPanelOpen && !isCovered());
}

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
