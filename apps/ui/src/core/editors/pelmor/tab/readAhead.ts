import { usePluginStore } from '../../../../plugins/usePluginStore';
import { useEditorStore } from '../../../drafts/useEditorStore';
import { getExtensionsAndSchema } from '../usePelmorExtensionsAndSchema';
import { parseAhead } from './parseForEditor';

/** For a tab that shows next, with what its file holds. */
export function readAhead(tabId: string, content: string): void {
  // The types of the plugins are still missing.
  if (!usePluginStore.getState().isInitialized) return;
  parseAhead(useEditorStore.getState().unsaved[tabId] ?? content, getExtensionsAndSchema().memoizedSchema);
}
