import type { ParentResponseDoc, ResponseBodyHeight } from '@pelmor/sdk/ui';
import type { Editor } from '@tiptap/core';
import { useEffect, useState } from 'react';
import { useResponseStore } from './stores/responseStore';

function setHeight(height: number): void {
  const { activeTabId, setResponseBodyHeightForTab } = useResponseStore.getState();
  if (activeTabId) setResponseBodyHeightForTab(activeTabId, height);
}

export function useResponseBodyHeight(): ResponseBodyHeight {
  const height = useResponseStore((store) => store.responseBodyHeightByTab[store.activeTabId ?? ''] ?? null);
  return { height, setHeight };
}

type GetPos = () => number | undefined;

/** `known` itself where nothing has changed, or the node stands in no response. */
function readParent(editor: Editor, getPos: GetPos, known: ParentResponseDoc): ParentResponseDoc {
  const pos = getPos();
  const { doc } = editor.state;
  if (pos === undefined || pos > doc.content.size) return known;
  const place = doc.resolve(pos);
  for (let depth = place.depth; depth > 0; depth--) {
    const { type, attrs } = place.node(depth);
    if (type.name !== 'response-doc') continue;
    const openNodes: string[] = Array.isArray(attrs.openNodes) ? attrs.openNodes : [];
    const parentPos = place.before(depth);
    return parentPos === known.parentPos && openNodes.join() === known.openNodes.join()
      ? known
      : { openNodes, parentPos };
  }
  return known;
}

/** For the view of a response's child: which children of the `response-doc` around it are open. */
export function useParentResponseDoc(editor: Editor, getPos: GetPos): ParentResponseDoc {
  const [parent, setParent] = useState(() => readParent(editor, getPos, { openNodes: [], parentPos: null }));
  useEffect(() => {
    const read = () => setParent((known) => readParent(editor, getPos, known));
    read();
    editor.on('transaction', read);
    return () => void editor.off('transaction', read);
  }, [editor, getPos]);
  return parent;
}
