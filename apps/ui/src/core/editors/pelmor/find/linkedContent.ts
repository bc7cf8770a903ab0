import type { BlockNode } from '@pelmor/contract';
import type { Node } from '@tiptap/pm/model';
import { cacheKeys } from '../../../cache/cacheKeys';
import { getQueryClient } from '../../../cache/queryClient';
import { cachedProject } from '../../../project/useAppState';
import { cachedLinkedContent, linkedSourceQuery } from '../links/linkedSource';
import { buildNode } from '../schema/buildDocument';

const built = new WeakMap<BlockNode[], readonly Node[]>();

/** A card far from the viewport reads nothing by itself. */
function readSource(link: Node): void {
  const query = linkedSourceQuery(cachedProject(), link.attrs.originalFile);
  const state = getQueryClient().getQueryState(query.queryKey);
  if (!state || (state.isInvalidated && !state.error)) void getQueryClient().prefetchQuery(query);
}

function build(content: BlockNode[], link: Node): readonly Node[] {
  try {
    return buildNode({ type: 'doc', content }, link.type.schema).children;
  } catch {
    // What the schema rejects has no preview either.
    return [];
  }
}

/** What a link's preview shows. A source that has not been read gives nothing yet: see `onLinkedSourceRead`. */
export function linkedContent(link: Node): readonly Node[] {
  // Not in the middle of an editor's transaction.
  queueMicrotask(() => readSource(link));
  const blocks = cachedLinkedContent(link);
  if (!blocks) return [];
  const nodes = built.get(blocks) ?? build(blocks, link);
  built.set(blocks, nodes);
  return nodes;
}

export const onLinkedSourceRead = (listener: () => void): (() => void) =>
  getQueryClient()
    .getQueryCache()
    .subscribe((event) => {
      const isRead = event.type === 'updated' && ['success', 'error'].includes(event.action.type);
      if (isRead && event.query.queryKey[0] === cacheKeys.linkedBlock()[0]) listener();
    });
