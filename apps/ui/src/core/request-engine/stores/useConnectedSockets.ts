import { create } from 'zustand';
import { bridge } from '../../bridge';

/** The ids of the WebSocket sessions that are open. */
export const useConnectedSockets = create<{ ids: readonly unknown[] }>()(() => ({ ids: [] }));

/** From the page's start: a session may open before the panel is drawn. */
export function followConnectedSockets(): void {
  const mark = (wsId: unknown, isOpen: boolean) =>
    useConnectedSockets.setState(({ ids }) => ({
      ids: [...ids.filter((id) => id !== wsId), ...(isOpen ? [wsId] : [])],
    }));
  const { listenSecure } = bridge.request;
  listenSecure('ws-open', (_event, { wsId }) => mark(wsId, true));
  listenSecure('ws-close', (_event, { wsId }) => mark(wsId, false));
  listenSecure('ws-pause', (_event, { wsId, isPause }) => isPause && mark(wsId, false));
  listenSecure('ws-error', (_event, { wsId, code }) => code !== 'CLEANUP_WARNING' && mark(wsId, false));
}
