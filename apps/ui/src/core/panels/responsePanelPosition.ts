/*
 * Keeps whether responses sit to the right of the editors or below them, and works out from that
 * whether responses or terminals are showing. The position lives in the query cache with a copy in
 * storage, the open flags live in the panel store, and the two predicates here combine them. Plain
 * functions read both at the moment of the call, while the hooks subscribe to them. A move writes
 * the position first and then adjusts the panels to it.
 */
import { useQuery } from '@tanstack/react-query';
import { cacheKeys } from '../cache/cacheKeys';
import { getQueryClient } from '../cache/queryClient';
import { readStored, writeStored } from '../storage';
import { usePanelStore } from './usePanelStore';

export type ResponsePanelPosition = 'right' | 'bottom';
const STORAGE_KEY = 'pelmor:response-panel-position';

export const readStoredResponsePanelPosition = (): ResponsePanelPosition =>
  readStored(STORAGE_KEY) === 'bottom' ? 'bottom' : 'right';

/**
 * The cache wins over storage, which answers only while nothing has filled the cache yet, such as
 * before the hook has first rendered.
 */
export const getResponsePanelPosition = (): ResponsePanelPosition =>
  getQueryClient().getQueryData<ResponsePanelPosition>(cacheKeys.responsePanelPosition()) ??
  readStoredResponsePanelPosition();

type Panels = ReturnType<typeof usePanelStore.getState>;

const showsResponses = (panels: Panels, position: ResponsePanelPosition): boolean =>
  position === 'right'
    ? panels.rightPanelOpen
    : panels.bottomPanelOpen && panels.bottomActiveView === 'sidebar';

/** While the responses sit at the bottom, one of the two shows there. */
const showsTerminals = (panels: Panels, position: ResponsePanelPosition): boolean =>
  panels.bottomPanelOpen && (position === 'right' || panels.bottomActiveView === 'terminal');

export const isResponsePanelOpen = (): boolean =>
  showsResponses(usePanelStore.getState(), getResponsePanelPosition());

export const isTerminalPanelOpen = (): boolean =>
  showsTerminals(usePanelStore.getState(), getResponsePanelPosition());

/** Shows or hides the responses, wherever they sit. */
export function setResponsePanelOpen(isOpen: boolean): void {
  // Opening an open panel would draw the whole work area again, at every request.
  if (isResponsePanelOpen() === isOpen) return;
  // Closing the responses while the terminals show at the bottom doesn't get this far: the
  // responses already count as closed, so the check above returns and the terminals stay open.
  if (getResponsePanelPosition() === 'right') usePanelStore.setState({ rightPanelOpen: isOpen });
  else usePanelStore.setState({ bottomPanelOpen: isOpen, bottomActiveView: 'sidebar' });
}

export function setResponsePanelPosition(position: ResponsePanelPosition): void {
  const previous = getResponsePanelPosition();
  writeStored(STORAGE_KEY, position);
  getQueryClient().setQueryData(cacheKeys.responsePanelPosition(), position);
  // Choosing the current position again must not open or close anything; only the stored and
  // cached values are written anew.
  if (position === previous) return;
  const panels = usePanelStore.getState();
  if (position === 'bottom') {
    // What was moved is what the user wants to see there.
    panels.setBottomActiveView('sidebar');
    panels.openBottomPanel();
  } else {
    panels.openRightPanel();
    // A bottom panel that the terminal opened outlives the move. The flag is spent after that, so
    // a later move to the right closes the panel unless the flag was set again.
    if (!panels.bottomOpenedByTerminal) panels.closeBottomPanel();
    panels.setBottomOpenedByTerminal(false);
  }
}

export const toggleResponsePanelPosition = (): void =>
  setResponsePanelPosition(getResponsePanelPosition() === 'right' ? 'bottom' : 'right');

/** Whether responses are shown to the right of the editors or below them. */
export function useResponsePanelPosition() {
  // The initial value fills the cache in the first render, and the endless stale time keeps
  // mounting or focusing from fetching it again, so changes come through setResponsePanelPosition.
  const { data: position } = useQuery({
    queryKey: cacheKeys.responsePanelPosition(),
    queryFn: readStoredResponsePanelPosition,
    initialData: readStoredResponsePanelPosition,
    staleTime: Number.POSITIVE_INFINITY,
    refetchInterval: false,
  });
  return { position, setPosition: setResponsePanelPosition, togglePosition: toggleResponsePanelPosition };
}

export function useIsResponsePanelOpen(): boolean {
  const { position } = useResponsePanelPosition();
  return usePanelStore((panels) => showsResponses(panels, position));
}

export function useIsTerminalPanelOpen(): boolean {
  const { position } = useResponsePanelPosition();
  return usePanelStore((panels) => showsTerminals(panels, position));
}
