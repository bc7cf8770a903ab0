import type { EnvRow } from './editorTree';

/** How an environment stands towards the picker, in words. */
export function visibilityOf({ node, hidden, isHiddenByAncestor }: EnvRow): { label: string; tip: string } {
  if (hidden && node.intermediate === undefined) {
    return {
      label: 'hidden by parent',
      tip: 'Hidden from env picker because a parent environment is hidden — click to show it anyway',
    };
  }
  if (hidden) return { label: 'hidden', tip: 'Show in env picker (currently hidden)' };
  if (!isHiddenByAncestor) return { label: 'visible', tip: 'Hide from env picker' };
  return {
    label: 'visible (parent hidden)',
    tip: 'Shown in env picker even though a parent environment is hidden — click to hide it with its parent',
  };
}
