import type { TabContent } from '@pelmor/contract';
import { type EditorAction, usePluginStore } from '../../plugins/usePluginStore';
import { useEditorStore } from '../drafts/useEditorStore';
import { useActiveEditorStore } from '../editors/useActiveEditorStore';

/** The plugins' actions for a document as it reads now. Without any, typing redraws nothing here. */
export function useEditorActions(document: TabContent): { tab: TabContent; actions: EditorAction[] } {
  const actions = usePluginStore((store) => store.editorActions);
  const hasActions = actions.length > 0;
  const { tabId } = document;
  const draft = useEditorStore(({ unsaved }) => (hasActions ? unsaved[tabId] : undefined));
  const snapshot = useActiveEditorStore(({ streamSnapshots }) =>
    hasActions ? streamSnapshots[tabId] : undefined,
  );
  const tab = { ...document, content: draft ?? snapshot ?? document.content } as TabContent;
  return { tab, actions: actions.filter((action) => applies(action, tab)) };
}

function applies({ id, predicate, component }: EditorAction, tab: TabContent): boolean {
  if (typeof component !== 'function' && typeof component !== 'object') {
    console.warn(`[PanelContent] Invalid editor action component for action: ${id}`);
    return false;
  }
  try {
    return predicate?.(tab) ?? true;
  } catch (failure) {
    console.error(`[Plugins] The condition of the editor action "${id}" failed:`, failure);
    return false;
  }
}
