import { lazy, type ReactNode } from 'react';
import type { Feature } from '../feature/Feature';
import type { DocumentEditorProps } from '../tabs/documentViews';

const loadCodeEditor = () => import('./CodeEditor').then(({ CodeEditor }) => ({ default: CodeEditor }));
const CodeEditor = lazy(loadCodeEditor);

function TextFileEditor({ document, panelId, isActive }: DocumentEditorProps): ReactNode {
  const { tabId, content = null, source = null, notUtf8 } = document;
  return (
    <CodeEditor
      tabId={tabId}
      content={content}
      source={source}
      panelId={panelId}
      isActive={isActive}
      isUtf8={!notUtf8}
    />
  );
}

export const codeEditorFeature = {
  editors: [{ Editor: TextFileEditor }],
  // Loaded only when the first document opens, it would miss the first letters that are typed there.
  whenIdle: loadCodeEditor,
} satisfies Feature;
