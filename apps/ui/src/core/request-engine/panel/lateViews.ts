import { preloadable } from '@pelmor/sdk/ui';

export const LateResponsePanel = preloadable(() => import('./ResponsePanel'));
/** It brings the editors, which a window without responses doesn't need. */
export const LateTabResponsesView = preloadable(() => import('./TabResponsesView'));
export const LateResponseFindBar = preloadable(() => import('./ResponseFindBar'));

/** With the find bar, or the first letters after Mod+F would come before its field. */
export const preloadPanel = () =>
  Promise.all([LateResponsePanel, LateTabResponsesView, LateResponseFindBar].map(({ preload }) => preload()));
