/*
 * Keeps the updater's state in one module variable and broadcasts it on each set, even when only
 * the download figures differ.
 */
import type { UpdateProgress, UpdaterState } from '@pelmor/contract';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';

let state: UpdaterState = 'idle';

export const getUpdaterState = (): UpdaterState => state;
export const isTransferring = (): boolean => state === 'downloading' || state === 'installing';
export const isBusy = (): boolean => state === 'checking' || isTransferring();

export function setUpdaterState(status: UpdaterState, download?: Omit<UpdateProgress, 'status'>): void {
  // Stored before the event goes out, so a listener that asks back gets the new state.
  state = status;
  windowEventBroadcaster.emitEvent('update:progress', { status, ...download });
}
