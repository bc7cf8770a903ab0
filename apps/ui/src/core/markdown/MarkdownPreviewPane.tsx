/*
 * Renders a document through the preview component it is given, replacing the stored content with
 * the editor's while that tab is the active one. When it follows, an effect ties its scrolling to
 * the editor view of the same tab.
 */
import type { TabContent } from '@pelmor/contract';
import { type ComponentType, type ReactNode, useEffect, useRef } from 'react';
import { useActiveEditorStore } from '../editors/useActiveEditorStore';
import { isScrollable } from '../elements/isScrollable';
import { syncScroll } from './syncScroll';

interface MarkdownPreviewPaneProps {
  document: TabContent;
  Preview: ComponentType<{ tab: TabContent }>;
  /** Beside the text, the two scroll together. */
  follows: boolean;
}

/** A document's preview, with what is typed into it right now. */
export function MarkdownPreviewPane({ document, Preview, follows }: MarkdownPreviewPaneProps): ReactNode {
  const pane = useRef<HTMLDivElement>(null);
  const { tabId } = document;
  // Null means that another tab is being edited. An empty text is not null, so a document that was
  // just cleared previews as empty.
  const typed = useActiveEditorStore(({ activeEditor }) =>
    activeEditor.tabId === tabId ? activeEditor.content : null,
  );
  const editor = useActiveEditorStore((store) => store.editorViews[tabId]);

  useEffect(() => {
    if (!follows || !editor || !pane.current) return;
    // The preview may scroll inside itself, so the first scrollable element in document order is
    // used, or else the pane.
    const inner = [...pane.current.querySelectorAll<HTMLElement>('*')].find(isScrollable);
    // What `syncScroll` returns becomes the effect's cleanup, run before another editor is tied
    // and on unmounting.
    return syncScroll(editor, inner ?? pane.current);
  }, [follows, editor]);

  return (
    <div ref={pane} className="h-full overflow-auto bg-bg">
      <Preview tab={typed !== null ? ({ ...document, content: typed } as TabContent) : document} />
    </div>
  );
}
