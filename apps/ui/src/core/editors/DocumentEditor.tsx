import type { TabContent } from '@pelmor/contract';
import type { ReactNode } from 'react';
import { NotAvailable } from '../elements/NotAvailable';
import { CodeEditor } from './CodeEditor';

interface DocumentEditorProps {
  document: TabContent;
  panelId: string;
  isActive: boolean;
}

/** The editor for a document's kind of file. */
export function DocumentEditor({ document, panelId, isActive }: DocumentEditorProps): ReactNode {
  const { tabId, content, source, unsupported, streamable, fullSize } = document;
  if (unsupported) return <NotAvailable name="Files that aren't text" />;
  return (
    <CodeEditor
      tabId={tabId}
      content={content ?? ''}
      source={source ?? null}
      panelId={panelId}
      isActive={isActive}
      streamable={streamable}
      fullSize={fullSize}
    />
  );
}
