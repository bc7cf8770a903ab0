import type { BlockNode } from '@pelmor/contract';
import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { type ReactNode, type Ref, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react';
import { PreviewEditor } from '../../editors/pelmor/PreviewEditor';
import { ErrorBoundary } from '../../elements/ErrorBoundary';
import { useResponseStore } from '../stores/responseStore';
import './responseViewer.css';
import { useKeptScroll } from './useKeptScroll';

const CHILD_TYPES = [
  'response-body',
  'response-headers',
  'request-headers',
  'request-headers-security',
  'assertion-results',
  'openapi-validation-results',
  'script-assertion-results',
  'capture-results',
];

const NOTHING: BlockNode = { type: 'doc', content: [{ type: 'paragraph' }] };

export interface ResponseViewerHandle {
  expandAll(): void;
  collapseAll(): void;
}

interface ResponseViewerProps {
  ref: Ref<ResponseViewerHandle>;
  tabId: string;
  /** A `doc`, or a `response-doc` alone. */
  content: BlockNode | null;
  isActive: boolean;
  /** It fills the panel and scrolls by itself, and its offsets are kept for the tab. */
  keepsScroll?: boolean;
}

function findResponse({ state }: Editor): { node: Node; pos: number } | undefined {
  let found: { node: Node; pos: number } | undefined;
  state.doc.forEach((node, pos) => {
    if (node.type.name === 'response-doc') found ??= { node, pos };
  });
  return found;
}

function changeResponse(editor: Editor | null, change: (response: Node) => Record<string, unknown>): void {
  const found = editor && !editor.isDestroyed && findResponse(editor);
  if (!found) return;
  const { tr } = editor.state;
  for (const [name, value] of Object.entries(change(found.node)))
    if (value !== found.node.attrs[name]) tr.setNodeAttribute(found.pos, name, value);
  if (tr.docChanged) editor.view.dispatch(tr);
}

/** One response document in a read-only editor. What is folded there isn't written back to the store. */
export function ResponseViewer({
  ref,
  tabId,
  content,
  isActive,
  keepsScroll = false,
}: ResponseViewerProps): ReactNode {
  const [editor, setEditor] = useState<Editor | null>(null);
  const box = useRef<HTMLDivElement>(null);
  useKeptScroll(box, keepsScroll && isActive && content ? tabId : null, content);

  useImperativeHandle(ref, () => ({
    expandAll: () =>
      changeResponse(editor, ({ attrs, children }) => {
        const present = children.map(({ type }) => type.name);
        return {
          openNodes: [...new Set([...(attrs.openNodes ?? []), ...CHILD_TYPES, ...present])],
          activeNode: attrs.activeNode ?? CHILD_TYPES.find((type) => present.includes(type)) ?? null,
        };
      }),
    collapseAll: () => changeResponse(editor, () => ({ openNodes: [], activeNode: null })),
  }));

  useEffect(() => {
    if (!editor) return;
    const { getActiveResponseNodeForTab, setActiveResponseNodeForTab } = useResponseStore.getState();
    const activeNode = getActiveResponseNodeForTab(tabId);
    if (activeNode) changeResponse(editor, () => ({ activeNode }));
    const report = () => {
      const found = findResponse(editor);
      if (found) setActiveResponseNodeForTab(tabId, found.node.attrs.activeNode ?? '');
    };
    editor.on('transaction', report);
    return () => void editor.off('transaction', report);
  }, [editor, tabId]);

  const shown = useMemo(
    () => (content?.type === 'response-doc' ? { type: 'doc', content: [content] } : (content ?? NOTHING)),
    [content],
  );
  return (
    <div
      ref={box}
      data-response-scroller={keepsScroll || undefined}
      className={keepsScroll ? 'min-h-0 flex-1 overflow-y-auto' : undefined}
    >
      <ErrorBoundary resetKey={shown}>
        <PreviewEditor content={shown} className="response-viewer select-text" onEditor={setEditor} />
      </ErrorBoundary>
    </div>
  );
}
