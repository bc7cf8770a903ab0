/*
 * Loads the stream view on demand, or ahead through `preload`.
 */
import { preloadable } from '@pelmor/sdk/ui';

export const LateStreamView = preloadable(async () => ({
  default: (await import('./StreamView')).StreamView,
}));
