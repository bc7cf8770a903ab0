import type { TabContent } from '@pelmor/contract';
import { type MouseEvent, type ReactNode, Suspense, useLayoutEffect, useRef } from 'react';
import { bridge } from '../bridge';
import { classes } from '../elements/classes';
import { ResizableHandle, ResizablePanel, ResizablePanelGroup } from '../elements/Resizable';
import { Slot } from '../slots/Slot';
import { documentViews, editorFor } from './documentViews';
import type { KeptDocuments } from './keptDocuments';
import { TakesFocus } from './TakesFocus';

interface DocumentsLayerProps {
  panelId: string;
  documents: KeptDocuments;
  /** The document that shows; null while another screen covers them all. */
  active: TabContent | null;
  /** It shows only until the tab that the user went to has loaded. */
  isOutgoing: boolean;
}

const showEditorMenu = (event: MouseEvent) => {
  event.preventDefault();
  bridge.editor.showContextMenu({ x: event.clientX, y: event.clientY });
};

/** The editors of the documents shown last. Those behind keep their undo history, scroll place and selection. */
export function DocumentsLayer({ panelId, documents, active, isOutgoing }: DocumentsLayerProps): ReactNode {
  const preview = documentViews.usePreview(active);
  const layer = useRef<HTMLDivElement>(null);
  // An outgoing document takes neither keys nor clicks. `inert` would lay a long one out anew, just before it goes.
  useLayoutEffect(() => {
    const focused = document.activeElement;
    if (isOutgoing && focused instanceof HTMLElement && layer.current?.contains(focused)) focused.blur();
  }, [isOutgoing]);
  // A fixed order: an editor whose element moves would lose its scroll place.
  const inFixedOrder = documents.toSorted((one, other) => one.tabId.localeCompare(other.tabId));
  return (
    <div ref={layer} className={classes('absolute inset-0 flex flex-col', !active && 'invisible')}>
      {isOutgoing && <div className="absolute inset-0 z-10" />}
      {active && <Slot name="documentHeader" document={active} />}
      <div id="code-editor-container" data-editor-scroll-container="true" className="relative min-h-0 flex-1">
        <ResizablePanelGroup>
          <ResizablePanel id="text" minSize="20%" className="relative">
            {inFixedOrder.map((document) => {
              const isActive = document.tabId === active?.tabId;
              const isShown = isActive && preview?.mode !== 'preview';
              const Editor = editorFor(document)?.Editor;
              return (
                <div
                  key={document.tabId}
                  role="tabpanel"
                  aria-label={document.title}
                  tabIndex={-1}
                  data-tab-id={document.tabId}
                  inert={!isShown}
                  className={classes('absolute inset-0 outline-none', !isShown && 'invisible')}
                  onContextMenu={showEditorMenu}
                >
                  <Suspense>
                    {Editor && (
                      <Editor document={document} panelId={panelId} isActive={isActive && !isOutgoing} />
                    )}
                    <TakesFocus tabId={document.tabId} isShown={isShown && !isOutgoing} />
                  </Suspense>
                </div>
              );
            })}
          </ResizablePanel>
          {preview?.mode === 'split' && (
            <ResizableHandle aria-label="Resize preview" withHandle className="border-l border-border" />
          )}
          {preview?.mode === 'split' && (
            <ResizablePanel id="preview" defaultSize="50%" minSize="20%">
              {preview.pane}
            </ResizablePanel>
          )}
        </ResizablePanelGroup>
        {active && preview?.mode === 'preview' && (
          <div className="absolute inset-0">
            {preview.pane}
            <TakesFocus tabId={active.tabId} isShown={!isOutgoing} />
          </div>
        )}
      </div>
    </div>
  );
}
