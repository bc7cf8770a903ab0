import type { BlockNode } from '@pelmor/contract';
import type { AnyExtension, Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react';
import { ErrorBoundary } from '../../elements/ErrorBoundary';
import { createEditor, loadDocument } from './createEditor';
import { dropBrokenExtensions } from './dropBrokenExtensions';
import { proseClasses } from './proseClasses';
import { buildDocument } from './schema/buildDocument';
import { type ExtensionsAndSchema, usePelmorExtensionsAndSchema } from './usePelmorExtensionsAndSchema';
import { DrawnEditor } from './views/DrawnEditor';

interface PreviewEditorProps {
  /** A `doc`. It is loaded anew whenever it is another object. */
  content: BlockNode;
  /** The document whose variables count. */
  source?: string | null;
  /** On top of those of core and plugins. Another list makes another editor. */
  extensions?: AnyExtension[];
  className?: string;
  /** Hears of the editor when it holds the content, and null when it goes. */
  onEditor?: (editor: Editor | null) => void;
}

/** Shows blocks as a document does, read-only. */
export function PreviewEditor(properties: PreviewEditorProps): ReactNode {
  const { finalExtensions } = usePelmorExtensionsAndSchema();
  return (
    <ErrorBoundary resetKey={finalExtensions} onError={(error) => void dropBrokenExtensions(error)}>
      <Preview {...properties} finalExtensions={finalExtensions} />
    </ErrorBoundary>
  );
}

function Preview(properties: PreviewEditorProps & Pick<ExtensionsAndSchema, 'finalExtensions'>): ReactNode {
  const { content, source = null, extensions, finalExtensions, className, onEditor } = properties;
  const [editor, setEditor] = useState<Editor | null>(null);
  const [problem, setProblem] = useState<string | null>(null);

  useLayoutEffect(() => {
    const made = createEditor({
      extensions: [...finalExtensions, ...(extensions ?? [])],
      editable: false,
      attributes: { class: `pelmor-preview ${proseClasses}`, role: 'document' },
      storage: { source: null },
      dropBroken: dropBrokenExtensions,
    });
    setEditor(made);
    return () => made.destroy();
  }, [finalExtensions, extensions]);

  useLayoutEffect(() => {
    if (editor && !editor.isDestroyed) editor.storage.source = source;
  }, [editor, source]);

  useLayoutEffect(() => {
    if (!editor || editor.isDestroyed) return;
    let doc: Node | undefined;
    try {
      doc = buildDocument(content, editor.schema);
      loadDocument(editor, doc);
      setProblem(null);
    } catch (failure) {
      if (!doc || !dropBrokenExtensions(failure, doc)) setProblem((failure as Error).message);
    }
  }, [editor, content]);

  useEffect(() => {
    if (!editor || editor.isDestroyed) return;
    onEditor?.(editor);
    return () => onEditor?.(null);
  }, [editor, onEditor]);

  return (
    <div className={className}>
      {problem && <p className="p-3 text-ui text-error">These blocks can't be shown: {problem}</p>}
      {editor && <DrawnEditor key={editor.storage.instanceId} editor={editor} hidden={problem !== null} />}
    </div>
  );
}
