import type { SendRequest } from '@pelmor/sdk/ui';
import type { Editor } from '@tiptap/core';
import { useMemo } from 'react';
import { usePelmorEditorStore } from '../editors/pelmor/usePelmorEditorStore';
import { documentEditor, sendAtCursor, sendFromElement, startRun, stopRun } from './runActions';
import { useRunStore } from './stores/useRunStore';

/** Sending from the editor's tab; without an editor, or from a preview, from the active document. */
export function useSendRestRequest(editor?: Editor | null): SendRequest {
  const tabId = usePelmorEditorStore((store) => editor?.storage.tabId ?? store.editor?.storage.tabId);
  const { run, section, data, error } = useRunStore((runs) => runs[tabId ?? '']) ?? {};
  const actions = useMemo(
    () => ({
      refetch: () => sendAtCursor(documentEditor(editor)),
      refetchFromElement: (element: Element) => sendFromElement(documentEditor(editor), element),
      runSection: (ownSection: number) => startRun(documentEditor(editor), { ownSection }),
      runAll: () => startRun(documentEditor(editor), 'all'),
      cancelRequest: () => stopRun(tabId),
    }),
    [editor, tabId],
  );
  const runningSection = run && section ? Math.floor(run.currentIndex(section.index)) : null;
  return { ...actions, isFetching: Boolean(run), runningSection, data, error: error ?? null };
}
