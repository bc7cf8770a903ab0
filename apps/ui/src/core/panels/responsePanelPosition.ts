import { useQuery } from '@tanstack/react-query';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { readStored, writeStored } from '../storage';
import { usePanelStore } from './usePanelStore';

export type ResponsePanelPosition = 'right' | 'bottom';
const STORAGE_KEY = 'pelmor:response-panel-position';

export const readStoredResponsePanelPosition = (): ResponsePanelPosition =>
  readStored(STORAGE_KEY) === 'bottom' ? 'bottom' : 'right';

export const getResponsePanelPosition = (): ResponsePanelPosition =>
  getQueryClient().getQueryData<ResponsePanelPosition>(cacheKeys.responsePanelPosition()) ??
  readStoredResponsePanelPosition();

export function setResponsePanelPosition(position: ResponsePanelPosition): void {
  const previous = getResponsePanelPosition();
  writeStored(STORAGE_KEY, position);
  getQueryClient().setQueryData(cacheKeys.responsePanelPosition(), position);
  if (position === previous) return;
  const panels = usePanelStore.getState();
  if (position === 'bottom') {
    // What was moved is what the user wants to see there.
    panels.setBottomActiveView('sidebar');
    panels.openBottomPanel();
  } else {
    panels.openRightPanel();
    if (!panels.bottomOpenedByTerminal) panels.closeBottomPanel();
    panels.setBottomOpenedByTerminal(false);
  }
}

export const toggleResponsePanelPosition = (): void =>
  setResponsePanelPosition(getResponsePanelPosition() === 'right' ? 'bottom' : 'right');

/** Whether responses are shown to the right of the editors or below them. */
export function useResponsePanelPosition() {
  const { data: position } = useQuery({
    queryKey: cacheKeys.responsePanelPosition(),
    queryFn: readStoredResponsePanelPosition,
    initialData: readStoredResponsePanelPosition,
    staleTime: Number.POSITIVE_INFINITY,
    refetchInterval: false,
  });
  return { position, setPosition: setResponsePanelPosition, togglePosition: toggleResponsePanelPosition };
}
