import { bridge } from '../bridge';

const attached = new Set<string>();
const waiting = new Map<string, string>();

/** Sends input to a tab's shell, which starts a moment after the tab is there. */
export function sendOnceAttached(id: string, data: string): void {
  if (attached.has(id)) bridge.terminal.sendInput({ id, data });
  else waiting.set(id, (waiting.get(id) ?? '') + data);
}

export function setAttached(id: string, isAttached: boolean): void {
  const data = waiting.get(id);
  waiting.delete(id);
  if (isAttached) attached.add(id);
  else attached.delete(id);
  if (isAttached && data) sendOnceAttached(id, data);
}
