import { type ReactNode, useEffect, useState } from 'react';
import type { Connection } from './Connection';

let loaded: typeof import('./StreamView') | undefined;

export async function loadStreamView(): Promise<void> {
  loaded ??= await import('./StreamView');
}

/** Not `lazy`: React holds back what follows a suspension for 300 ms. */
export function LateStreamView(properties: { connection: Connection; onRemove?(): void }): ReactNode {
  const [, setIsLoaded] = useState(loaded !== undefined);
  useEffect(() => void loadStreamView().then(() => setIsLoaded(true)), []);
  return loaded && <loaded.StreamView key={properties.connection.key} {...properties} />;
}
