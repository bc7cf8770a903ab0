import { blockOwnership, coreNodeTypes } from '@pelmor/document';
import type { AnyExtension, Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { reportDroppedExtensions } from '../../../plugins/reportDroppedExtensions';
import { extensionOwners, useEditorEnhancementStore } from '../../../plugins/useEditorEnhancementStore';
import { findThrower } from '../../cache/findPlugin';
import { createEditor, loadDocument } from './createEditor';
import { afterPluginExtensions, pelmorExtensions } from './extensions';
import { createPlaceholderBlock } from './nodes/createPlaceholderBlock';
import { buildDocument } from './schema/buildDocument';

/** Why no editor can be made with these extensions of plugins, or why it can't hold and change this document. */
function findProblem(ofPlugins: AnyExtension[], doc: Node | undefined): string | undefined {
  let editor: Editor | undefined;
  try {
    const extensions = [...pelmorExtensions, ...ofPlugins, ...afterPluginExtensions];
    editor = createEditor({ extensions, editable: true, attributes: {}, storage: { source: null } });
    if (doc) {
      loadDocument(editor, buildDocument(doc.toJSON(), editor.schema));
      const { tr, doc: loaded } = editor.state;
      editor.view.dispatch(tr.replaceWith(0, loaded.content.size, loaded.content));
    }
    return undefined;
  } catch (failure) {
    return String(failure);
  } finally {
    editor?.destroy();
  }
}

/** All previews of a page may fail together, and each check makes several editors. */
let checked: AnyExtension[] | undefined;

/**
 * After an editor's failure, maybe only on this document: a plugin whose extensions cause it would keep the document
 * shut, so it goes without. Tells whether there is one.
 */
export function dropBrokenExtensions(failure: unknown, doc?: Node): boolean {
  const { pelmorExtensions: ofPlugins } = useEditorEnhancementStore.getState();
  const ownerOf = (extension: AnyExtension) => extensionOwners.get(extension);
  const problems = new Map<string | undefined, string>();
  const thrownBy = findThrower(failure);
  if (thrownBy && ofPlugins.some((extension) => ownerOf(extension) === thrownBy))
    problems.set(thrownBy, String(failure));
  else if ((ofPlugins !== checked || doc) && !findProblem([], doc)) {
    let sound: AnyExtension[] = [];
    for (const owner of new Set(ofPlugins.map(ownerOf))) {
      const tried = [...sound, ...ofPlugins.filter((extension) => ownerOf(extension) === owner)];
      const problem = findProblem(tried, doc);
      if (problem === undefined) sound = tried;
      else problems.set(owner, problem);
    }
    checked = ofPlugins;
  }
  if (problems.size === 0) return false;
  for (const [owner, problem] of problems) if (owner) reportDroppedExtensions(owner, 'document', problem);
  const isDropped = (extension: AnyExtension) => problems.has(ownerOf(extension));
  const isBlock = ({ name }: AnyExtension) => blockOwnership.has(name) && !(name in coreNodeTypes);
  useEditorEnhancementStore.setState({
    pelmorExtensions: [
      ...ofPlugins.filter((extension) => !isDropped(extension)),
      ...ofPlugins
        .filter((extension) => isDropped(extension) && isBlock(extension))
        .map(({ name }) => createPlaceholderBlock(name)),
    ],
  });
  return true;
}
