import { toast } from 'sonner';
import { markGettingStartedStep, useGettingStartedStore } from '../getting-started/useGettingStartedStore';
import type { EditorTree, EditorVariable } from './editorTree';

const tokensOf = (tree: EditorTree): EditorVariable[] =>
  tree.flatMap(({ variables, children }) => [
    ...variables.filter(({ key }) => key === 'token'),
    ...tokensOf(children),
  ]);

/** After a save: the tour asks for a private variable named token. */
export function markEnvTourProgress(saved: EditorTree): void {
  const tokens = tokensOf(saved);
  const id = 'tour-token-private';
  if (tokens.some(({ isPrivate }) => isPrivate)) {
    toast.dismiss(id);
    markGettingStartedStep('writeEnv');
  } else if (tokens.length > 0 && useGettingStartedStore.getState().tipStep === 'writeEnv') {
    toast.info('Make token private', {
      id,
      description:
        'Click Public next to it to switch it to Private. Secrets belong in the git-ignored env-private.yaml.',
    });
  }
}
