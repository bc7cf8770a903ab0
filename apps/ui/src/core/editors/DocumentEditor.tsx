import type { TabContent } from '@pelmor/contract';
import { lazy, type ReactNode } from 'react';
import { NotAvailable } from '../elements/NotAvailable';

const CodeEditor = lazy(() => import('./CodeEditor').then(({ CodeEditor }) => ({ default: CodeEditor })));

interface DocumentEditorProps {
  document: TabContent;
  panelId: string;
  isActive: boolean;
}

/** The editor for a document's kind of file. */
export function DocumentEditor({ document, panelId, isActive }: DocumentEditorProps): ReactNode {
  const { tabId, content, source, unsupported, notUtf8 } = document;
  if (unsupported) return <NotAvailable name="Files that aren't text" />;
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
