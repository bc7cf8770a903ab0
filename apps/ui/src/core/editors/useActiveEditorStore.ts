import type { EditorView } from '@codemirror/view';
import { create } from 'zustand';
import { without } from '../drafts/useEditorStore';

export interface ActiveCodeEditor {
  tabId: string | null;
  content: string;
  source: string | null;
  panelId: string | null;
  editor: EditorView | null;
}

export const NO_ACTIVE_CODE_EDITOR: ActiveCodeEditor = {
  tabId: null,
  content: '',
  source: null,
  panelId: null,
  editor: null,
};

/** The code editors by tab, and the one of the active tab. */
interface ActiveEditorStore {
  activeEditor: ActiveCodeEditor;
  editorViews: Record<string, EditorView>;
  /** The beginning of each streamed file's text. */
  streamSnapshots: Record<string, string>;
  setActiveEditor: (tabId: string, content: string, source: string | null, panelId: string | null) => void;
  updateContent: (content: string) => void;
  setEditor: (editor: EditorView | null) => void;
  registerEditorView: (tabId: string, view: EditorView) => void;
  unregisterEditorView: (tabId: string) => void;
  setStreamSnapshot: (tabId: string, text: string) => void;
}

export const useActiveEditorStore = create<ActiveEditorStore>()((set) => ({
  activeEditor: NO_ACTIVE_CODE_EDITOR,
  editorViews: {},
  streamSnapshots: {},
  setActiveEditor: (tabId, content, source, panelId) =>
    set(({ activeEditor: { editor } }) => ({ activeEditor: { tabId, content, source, panelId, editor } })),
  updateContent: (content) => set(({ activeEditor }) => ({ activeEditor: { ...activeEditor, content } })),
  setEditor: (editor) => set(({ activeEditor }) => ({ activeEditor: { ...activeEditor, editor } })),
  registerEditorView: (tabId, view) =>
    set(({ editorViews }) => ({ editorViews: { ...editorViews, [tabId]: view } })),
  unregisterEditorView: (tabId) =>
    set(({ editorViews, streamSnapshots }) => ({
      editorViews: without(editorViews, tabId),
      streamSnapshots: without(streamSnapshots, tabId),
    })),
  setStreamSnapshot: (tabId, text) =>
    set(({ streamSnapshots }) => ({ streamSnapshots: { ...streamSnapshots, [tabId]: text } })),
}));
