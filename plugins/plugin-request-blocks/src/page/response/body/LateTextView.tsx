import { preloadable } from '@pelmor/sdk/ui';

/** It brings the code editor, which the start of a window doesn't need. */
export const LateTextView = preloadable(async () => ({ default: (await import('./TextView')).TextView }));
