import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { followFile, takeFile } from '../drafts/followFiles';
import { useEditorStore } from '../drafts/useEditorStore';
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
  useEffect(() => {
    const store = useEditorStore.getState();
    store.registerReload(tabId, () => followFile({ id: tabId, source }));
    store.registerForceReload(tabId, () => takeFile({ id: tabId, source }));
    return () => {
      store.unregisterReload(tabId);
      store.unregisterForceReload(tabId);
    };
  }, [tabId, source]);
  useEffect(() => {
    if (!editor || !isActive) return;
    editor.activate();
    const follow = () => void followFile({ id: tabId, source });
    follow();
    window.addEventListener('focus', follow);
    return () => {
      window.removeEventListener('focus', follow);
      editor.deactivate();
    };
  }, [editor, isActive, tabId, source]);

  return (
    <div className="flex h-full flex-col bg-editor">
      {editor && <EditorNotices tabId={tabId} editor={editor} />}
      <div ref={host} className="min-h-0 flex-1 select-text" />
    </div>
  );
}
