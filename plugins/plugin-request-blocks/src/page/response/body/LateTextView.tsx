import { type ComponentProps, type ReactNode, useEffect, useState } from 'react';

let loaded: typeof import('./TextView') | undefined;

/** It brings the code editor, which the start of a window doesn't need. */
export async function loadTextView(): Promise<void> {
  loaded ??= await import('./TextView');
}

/** Not `lazy`: React holds back what follows a suspension for 300 ms. */
export function LateTextView(properties: ComponentProps<typeof import('./TextView').TextView>): ReactNode {
  const [, setIsLoaded] = useState(loaded !== undefined);
  useEffect(() => void loadTextView().then(() => setIsLoaded(true)), []);
  return loaded && <loaded.TextView {...properties} />;
}
