import type { PanelTab } from '@pelmor/contract';
import { bridge } from '../bridge';
import { useEditorStore } from '../drafts/useEditorStore';
import { onceTypingPauses, rememberPlace } from '../focus/rememberPlace';
import { tabTypes } from './tabTypes';
import { requestUnsavedPrompt } from './useUnsavedPromptStore';

/** Asks what becomes of a tab's edits before it closes or another takes its place. False when the tab has to stay. */
export async function confirmCloseWithUnsavedChanges(tab: PanelTab): Promise<boolean> {
  const place = rememberPlace();
  const { drafts } = tabTypes[tab.type];
  await drafts?.flush?.(tab);
  if (!drafts?.has(tab)) return true;
  const isLocked = tab.source !== null && (await bridge.project.isPathInsideLocked(tab.source));
  // Asked late, the next letter would answer it before the user has seen it.
  if (!place.isUnchanged()) await new Promise<void>((resolve) => onceTypingPauses(resolve));
  const answer = await requestUnsavedPrompt(tab.title || 'this file', isLocked);
  if (answer === 'discard') {
    useEditorStore.getState().clearUnsaved(tab.id);
    drafts.discard?.(tab);
  }
  if (answer !== 'save') return answer === 'discard';
  return (await drafts.save(tab, { background: false })) === 'saved';
}
