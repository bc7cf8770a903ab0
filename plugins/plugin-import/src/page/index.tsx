/*
 * Puts a button on editor tabs whose title and text look importable. The same button starts an
 * import and, while the store has an entry for its tab, shows the progress and cancels instead.
 * Unloading the plugin cancels what still runs.
 */
import type { PluginContext, PluginFactory } from '@pelmor/sdk/ui';
import { Import } from 'lucide-react';
import type { ReactNode } from 'react';
import { importTab, type SourceTab, useImports } from './importTab';
import { looksImportable } from './looksImportable';

function ImportButton({ context, tab }: { context: PluginContext; tab: SourceTab }): ReactNode {
  const running = useImports((imports) => imports[tab.tabId]);
  return (
    <>
      {running && <output className="px-1.5 tabular-nums">{running.progress}</output>}
      <button
        type="button"
        className="inline-flex h-5 items-center gap-1 rounded px-1.5 font-medium text-accent hover:bg-hover"
        // The second click of a double click would cancel.
        onClick={({ detail }) => detail < 2 && (running ? running.cancel() : void importTab(context, tab))}
      >
        {!running && <Import size={12} />}
        {running ? 'Cancel' : 'Import'}
      </button>
    </>
  );
}

const importPlugin: PluginFactory = (context) => ({
  onload() {
    context.registerEditorAction({
      id: 'pelmor-import',
      predicate: (tab) => 'content' in tab && looksImportable(tab.title, tab.content ?? ''),
      component: ({ tab }) => <ImportButton context={context} tab={tab} />,
    });
  },
  onunload() {
    // A finished import leaves its tab id behind with undefined as the value, hence the optional
    // call.
    for (const running of Object.values(useImports.getState())) running?.cancel();
  },
});

export default importPlugin;
