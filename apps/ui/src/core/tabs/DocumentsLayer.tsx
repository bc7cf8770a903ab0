import type { TabContent } from '@pelmor/contract';
import { type MouseEvent, type ReactNode, Suspense } from 'react';
import { bridge } from '../bridge';
import { DocumentEditor } from '../editors/DocumentEditor';
import { classes } from '../elements/classes';
import type { KeptDocuments } from './keptDocuments';

interface DocumentsLayerProps {
  panelId: string;
  documents: KeptDocuments;
  /** The document that shows; null while another screen covers them all. */
  active: TabContent | null;
}

const showEditorMenu = (event: MouseEvent) => {
  event.preventDefault();
  bridge.editor.showContextMenu({ x: event.clientX, y: event.clientY });
};

/** The editors of the documents shown last. Those behind keep their undo history, scroll place and selection. */
export function DocumentsLayer({ panelId, documents, active }: DocumentsLayerProps): ReactNode {
  // A fixed order: an editor whose element moves would lose its scroll place.
  const inFixedOrder = documents.toSorted((one, other) => one.tabId.localeCompare(other.tabId));
  return (
    <div className={classes('absolute inset-0 flex flex-col', !active && 'invisible')}>
      <div id="code-editor-container" data-editor-scroll-container="true" className="relative min-h-0 flex-1">
        {inFixedOrder.map((document) => {
          const isActive = document.tabId === active?.tabId;
          return (
            <div
              key={document.tabId}
              role="tabpanel"
              aria-label={document.title}
              data-tab-id={document.tabId}
              inert={!isActive}
              className={classes('absolute inset-0', !isActive && 'invisible')}
              onContextMenu={showEditorMenu}
            >
              <Suspense>
                <DocumentEditor document={document} panelId={panelId} isActive={isActive} />
              </Suspense>
            </div>
          );
        })}
      </div>
    </div>
  );
}
