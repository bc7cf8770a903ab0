// A response's node holds only the id of its body: the editor copies and compares attributes, which may be 50 MB.

const bodies = new Map<string, { tabId: string; bytes: Uint8Array }>();

/** Keeps bytes until the tab's responses are replaced or the tab closes, and gives their id. */
export function keepBody(tabId: string, bytes: Uint8Array): string {
  const id = crypto.randomUUID();
  bodies.set(id, { tabId, bytes });
  return id;
}

export const getBody = (bodyId: string): Uint8Array | undefined => bodies.get(bodyId)?.bytes;

export function dropBodiesOf(tabId: string): void {
  for (const [id, body] of bodies) if (body.tabId === tabId) bodies.delete(id);
}
