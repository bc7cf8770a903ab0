import type { PluginFactory } from '@pelmor/sdk/ui';
import type { ReactNode } from 'react';
import { create } from 'zustand';
import { Preview } from './Preview';
import { provideContext } from './pluginContext';

const modes = { edit: 'Edit', split: 'Split', preview: 'Preview' };
type ViewMode = keyof typeof modes;

const useMdViewStore = create<{ viewMode: ViewMode }>(() => ({ viewMode: 'edit' }));

function ModeSwitch(): ReactNode {
  const chosen = useMdViewStore(({ viewMode }) => viewMode);
  return (Object.keys(modes) as ViewMode[]).map((viewMode) => (
    <button
      key={viewMode}
      type="button"
      aria-pressed={viewMode === chosen}
      // The text keeps the cursor.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => useMdViewStore.setState({ viewMode })}
      className="h-5 rounded px-1.5 hover:bg-hover hover:text-text aria-pressed:bg-active aria-pressed:text-text"
    >
      {modes[viewMode]}
    </button>
  ));
}

const plugin: PluginFactory = (context) => ({
  onload() {
    provideContext(context);
    context.exposeHelpers({ Preview, useMdViewStore });
    context.registerEditorAction({
      id: 'md-preview',
      predicate: ({ title }) => title.toLowerCase().endsWith('.md'),
      component: ModeSwitch,
    });
  },
});

export default plugin;
