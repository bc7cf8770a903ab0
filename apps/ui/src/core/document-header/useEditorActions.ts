/*
 * Picks the plugin actions that apply to a document, judged by its draft, or else its stream
 * snapshot, or else its own content. The conditions run inside the store selectors, which give
 * null while no action applies; as null equals null, further typing then causes no render.
 */
import type { TabContent } from '@pelmor/contract';
import { type EditorAction, usePluginStore } from '../../plugins/usePluginStore';
import { useEditorStore } from '../drafts/useEditorStore';
import { useActiveEditorStore } from '../editors/useActiveEditorStore';

/** The plugins' actions for a document as it reads now. Where none applies, typing redraws nothing here. */
export function useEditorActions(document: TabContent): { tab: TabContent; actions: EditorAction[] } {
  const actions = usePluginStore((store) => store.editorActions);
  const { tabId } = document;
  const withText = (text?: string) => ({ ...document, content: text ?? document.content }) as TabContent;
  const applying = (text?: string) => actions.filter((action) => applies(action, withText(text)));
  /** Null while no action applies to it. */
  const ifWanted = (text?: string) => (text === undefined || applying(text).length > 0 ? text : null);
  const draft = useEditorStore(({ unsaved }) => ifWanted(unsaved[tabId]));
  const snapshot = useActiveEditorStore(({ streamSnapshots }) => ifWanted(streamSnapshots[tabId]));
  // Null means a draft that no action wants, so only undefined, no draft at all, falls back to the
  // snapshot.
  const text = draft === undefined ? snapshot : draft;
  return text === null ? { tab: document, actions: [] } : { tab: withText(text), actions: applying(text) };
}

function applies({ id, predicate, component }: EditorAction, tab: TabContent): boolean {
  // Objects pass too, since `memo` and `forwardRef` return objects.
  if (typeof component !== 'function' && typeof component !== 'object') {
    console.warn(`[PanelContent] Invalid editor action component for action: ${id}`);
    return false;
  }
  // A condition that throws counts as not met; uncaught, it would break the header's rendering.
  try {
    return predicate?.(tab) ?? true;
  } catch (failure) {
    console.error(`[Plugins] The condition of the editor action "${id}" failed:`, failure);
    return false;
  }
}
