import type { SendRequest } from '@pelmor/sdk/ui';
import type { Editor } from '@tiptap/core';
import { useMemo } from 'react';
import { sectionIndexAt } from '../editors/pelmor/sections/sections';
import { usePelmorEditorStore } from '../editors/pelmor/usePelmorEditorStore';
import { documentEditor, sendAtCursor, sendFromElement, startRun, stopRun } from './runActions';
import { type TabRun, useRunStore } from './stores/useRunStore';

function useRunActions(editor?: Editor | null) {
  const tabId = usePelmorEditorStore((store) => editor?.storage.tabId ?? store.editor?.storage.tabId);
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
  return { tabId: tabId ?? '', actions };
}

const progressOf = ({ run, section }: Partial<TabRun> = {}) => ({
  isFetching: Boolean(run),
  runningSection: run && section ? Math.floor(run.currentIndex(section.index)) : null,
});

/** Sending from the editor's tab; without an editor, or from a preview, from the active document. */
export function useSendRestRequest(editor?: Editor | null): SendRequest {
  const { tabId, actions } = useRunActions(editor);
  const latest = useRunStore((runs) => runs[tabId]);
  return { ...actions, ...progressOf(latest), data: latest?.data, error: latest?.error ?? null };
}

/**
 * The same for a button that turns into Stop. A quick request doesn't draw it again, and a slow one of a run only the
 * button of its own section, which `getPos` tells.
 */
export function useRunButton(editor: Editor | null, getPos?: () => number | undefined) {
  const { tabId, actions } = useRunActions(editor);
  const isFetching = useRunStore(({ [tabId]: latest }) => Boolean(latest?.isShown && latest.run));
  const isSectionRunning = useRunStore(({ [tabId]: latest }) => {
    // A preview doesn't know the section that it stands in.
    if (!getPos || !latest?.isSectionShown || !editor?.storage.tabId) return false;
    return progressOf(latest).runningSection === sectionIndexAt(editor.state.doc, getPos() ?? 0);
  });
  return { ...actions, isFetching, isSectionRunning };
}
