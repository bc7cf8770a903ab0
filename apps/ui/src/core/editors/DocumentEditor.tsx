/*
 * Chooses between a viewer for files that can't be shown as text and the code editor, which is
 * loaded only when first needed.
 */
import type { TabContent } from '@pelmor/contract';
import { lazy, type ReactNode } from 'react';
import { BinaryFileViewer } from '../blobs/BinaryFileViewer';

/**
 * `lazy` wants a default export, so the named one is wrapped. Until it has loaded, rendering
 * suspends up to the nearest Suspense boundary.
 */
const CodeEditor = lazy(() => import('./CodeEditor').then(({ CodeEditor }) => ({ default: CodeEditor })));

interface DocumentEditorProps {
  document: TabContent;
  panelId: string;
  isActive: boolean;
}

/** The editor for a document's kind of file. */
export function DocumentEditor({ document, panelId, isActive }: DocumentEditorProps): ReactNode {
  const { tabId, title, content, source, unsupported, notUtf8 } = document;
  if (unsupported) return <BinaryFileViewer source={source ?? null} title={title} />;
  // Missing content becomes null, which tells the editor to read the file in pieces.
  return (
    <CodeEditor
      tabId={tabId}
      content={content ?? null}
      source={source ?? null}
      panelId={panelId}
      isActive={isActive}
      isUtf8={!notUtf8}
    />
  );
}
