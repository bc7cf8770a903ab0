import type { Editor } from '@tiptap/core';
import { cursorPos } from '../editors/pelmor/sections/sections';
import { usePelmorEditorStore } from '../editors/pelmor/usePelmorEditorStore';
import { showFailure } from '../elements/showFailure';
import { CANCELLED } from './run/errors';
import { RequestRun } from './run/RequestRun';
import type { RunTarget } from './run/sendSections';
import { useResponseStore } from './stores/responseStore';
import { runOf, updateRun, useRunStore, WAITING_SHOWN_AFTER_MS } from './stores/useRunStore';

/** Kept: even the `import()` of a loaded module waits behind the next frame, and the request with it. */
let sending: typeof import('./run/sendSections') | undefined;

export async function loadSending() {
  sending ??= await import('./run/sendSections');
  return sending;
}

/** A preview, as of a linked block, sends from the document around it. */
export function documentEditor(editor?: Editor | null): Editor | null {
  const found = editor?.storage.tabId ? editor : usePelmorEditorStore.getState().editor;
  return found && !found.isDestroyed ? found : null;
}

/** Begins a run in the editor's tab, in place of one that is under way there. */
export async function startRun(editor: Editor | null, target: RunTarget): Promise<void> {
  if (!editor) return;
  const run = new RequestRun(editor);
  stopRun(run.tabId);
  useRunStore.setState({ [run.tabId]: { run } });
  const timer = setTimeout(() => updateRun(run, { isShown: true }), WAITING_SHOWN_AFTER_MS);
  try {
    await (await loadSending()).sendSections(run, target);
  } catch (failure) {
    showFailure("Couldn't send the request")(failure);
  }
  clearTimeout(timer);
  run.end();
  updateRun(run, { run: null });
}

export const sendAtCursor = (editor: Editor | null): Promise<void> =>
  startRun(editor, { pos: editor ? cursorPos(editor.state.selection) : 0 });

export function sendFromElement(editor: Editor | null, element: Element): Promise<void> {
  // Inside a linked file, the position is that of the link: only the blocks' ids tell its sections apart.
  const uids: unknown[] = [];
  for (let around: Element | null = element; editor && around; around = around.parentElement) {
    if (around.parentElement === editor.view.dom)
      return startRun(editor, { pos: editor.view.posAtDOM(around, 0), uids });
    uids.push(around.getAttribute('data-uid') ?? '');
  }
  return sendAtCursor(editor);
}

/** Ends a tab's run at once, whoever began it. The core closes the connection. */
export function stopRun(tabId: string | undefined): void {
  const run = runOf(tabId);
  if (!run) return;
  const section = useRunStore.getState()[run.tabId]?.section;
  run.stop();
  updateRun(run, {
    run: null,
    section: undefined,
    awaitedPlugin: undefined,
    error: new Error('Request was cancelled'),
  });
  if (section)
    useResponseStore
      .getState()
      .setError(run.tabId, CANCELLED, { sectionIndex: run.currentIndex(section.index), ...section.meta });
}

/** For a tab that has closed: its run ends, and its bodies are freed. */
export function forgetResponses(tabId: string): void {
  stopRun(tabId);
  useRunStore.setState({ [tabId]: undefined });
  useResponseStore.getState().clearResponse(tabId);
}
