import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useFollowedFile } from '../drafts/useFollowedFile';
import { FileEditor } from './code/FileEditor';
import { EditorNotices } from './EditorNotices';

export interface CodeEditorProps {
  tabId: string;
  /** The file's text; null for a file that comes in pieces. */
  content: string | null;
  source: string | null;
  panelId: string;
  isActive?: boolean;
  isUtf8?: boolean;
}

/** Edits a file's text. Its first `content` is shown; later changes of the file are followed by the editor itself. */
export function CodeEditor({
  tabId,
  content,
  source,
  panelId,
  isActive = true,
  isUtf8 = true,
}: CodeEditorProps): ReactNode {
  const host = useRef<HTMLDivElement>(null);
  const first = useRef({ panelId, source, content, isUtf8 });
  const [editor, setEditor] = useState<FileEditor | null>(null);

  useLayoutEffect(() => {
    if (!host.current) return;
    const opened = new FileEditor({ parent: host.current, tabId, ...first.current });
    setEditor(opened);
    return () => opened.close();
  }, [tabId]);

  useEffect(() => editor?.setSource(source), [editor, source]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the active editor's record names its file
  useEffect(() => {
    if (!editor || !isActive) return;
    editor.activate();
    return () => editor.deactivate();
  }, [editor, isActive, source]);
  useFollowedFile(tabId, source, isActive && editor !== null);

  return (
    <div className="flex h-full flex-col bg-editor">
      {editor && <EditorNotices tabId={tabId} editor={editor} />}
      <div ref={host} className="min-h-0 flex-1 select-text" />
    </div>
  );
}
