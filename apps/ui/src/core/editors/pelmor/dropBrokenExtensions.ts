import type { AnyExtension } from '@tiptap/core';
import { showPluginFailure } from '../../../plugins/showPluginFailure';
import { extensionOwners, useEditorEnhancementStore } from '../../../plugins/useEditorEnhancementStore';
import { usePluginStore } from '../../../plugins/usePluginStore';
import { createEditor } from './createEditor';
import { afterPluginExtensions, pelmorExtensions } from './extensions';

/** Why no editor can be made with these extensions of plugins. */
function findProblem(ofPlugins: AnyExtension[]): string | undefined {
  try {
    const extensions = [...pelmorExtensions, ...ofPlugins, ...afterPluginExtensions];
    const editor = createEditor({ extensions, editable: false, attributes: {}, storage: { source: null } });
    editor.mount(document.createElement('div'));
    editor.destroy();
    return undefined;
  } catch (failure) {
    return String(failure);
  }
}

/** All previews of a page may fail together, and each check makes several editors. */
let checked: AnyExtension[] | undefined;

/** After an editor's failure: a plugin whose extensions cause it would keep every document shut, so it goes without. */
export function dropBrokenExtensions(): void {
  const { pelmorExtensions: ofPlugins } = useEditorEnhancementStore.getState();
  if (ofPlugins === checked || findProblem([])) return;
  let kept: AnyExtension[] = [];
  for (const owner of new Set(ofPlugins.map((extension) => extensionOwners.get(extension)))) {
    const tried = [...kept, ...ofPlugins.filter((extension) => extensionOwners.get(extension) === owner)];
    const problem = findProblem(tried);
    if (problem === undefined) kept = tried;
    else if (owner !== undefined) {
      usePluginStore.getState().addPluginError(owner, problem, 'load');
      showPluginFailure(owner, `Its blocks are switched off, since no document opens with them. ${problem}`);
    }
  }
  checked = kept.length < ofPlugins.length ? kept : ofPlugins;
  useEditorEnhancementStore.setState({ pelmorExtensions: checked });
}
