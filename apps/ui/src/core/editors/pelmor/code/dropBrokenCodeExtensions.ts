import { EditorState, type Extension } from '@codemirror/state';
import { reportDroppedExtensions } from '../../../../plugins/reportDroppedExtensions';
import { extensionOwners, useEditorEnhancementStore } from '../../../../plugins/useEditorEnhancementStore';
import { findThrower } from '../../../cache/findPlugin';

/** Most often a plugin brings its own copy of the editor's library, whose objects ours doesn't know. */
function findProblem(extension: Extension): string | undefined {
  try {
    EditorState.create({ extensions: extension });
    return undefined;
  } catch (failure) {
    return String(failure);
  }
}

/** After a code editor's failure: takes out the plugins' extensions that cause it. Tells whether there are any. */
export function dropBrokenCodeExtensions(failure: unknown): boolean {
  const { codeEditorExtensions: ofPlugins } = useEditorEnhancementStore.getState();
  const thrownBy = findThrower(failure);
  const problems = new Map<string | undefined, string>();
  const kept = ofPlugins.filter((extension) => {
    const owner = extensionOwners.get(extension);
    const problem = thrownBy && owner === thrownBy ? String(failure) : findProblem(extension);
    if (problem !== undefined) problems.set(owner, problem);
    return problem === undefined;
  });
  if (problems.size === 0) return false;
  for (const [owner, problem] of problems) if (owner) reportDroppedExtensions(owner, 'code editor', problem);
  useEditorEnhancementStore.setState({ codeEditorExtensions: kept });
  return true;
}
