import { preloadable } from '../../elements/preloadable';

export const LateResponsePanel = preloadable(() => import('./ResponsePanel'));
/** It brings the editors, which a window without responses doesn't need. */
export const LateTabResponsesView = preloadable(() => import('./TabResponsesView'));
export const LateResponseFindBar = preloadable(() => import('./ResponseFindBar'));
