import {
  applyChoiceToAll,
  type ConflictChoice,
  resolveAllKeepBoth,
  validatePelmFile,
} from '@pelmor/document';
import { toast } from 'sonner';
import { cacheKeys } from '../../cache/cacheKeys';
import { refresh } from '../../cache/refresh';
import { focusMainPanel } from '../../focus/focusMainPanel';
import { type Place, rememberPlace } from '../../focus/rememberPlace';
import { attemptGit } from '../../git/data/friendlyGitError';
import { counted } from '../../helpers/counted';
import { fileName } from '../../helpers/paths';
import { boundBridge } from '../../project/boundBridge';
import { closeTab } from '../../tabs/panelTabs';
import {
  type ConflictFile,
  changeConflict,
  isDocument,
  useConflictTexts,
  writeConflict,
} from './conflictTexts';

/** A choice on the cards, which `undoChoice` takes back. */
export function choose(tabId: string, change: (content: string) => string): void {
  const text = useConflictTexts.getState()[tabId];
  if (!text) return;
  const content = change(text.content);
  if (content !== text.content) changeConflict(tabId, { content, undo: [...text.undo, text.content] });
}

export function undoChoice(tabId: string): void {
  const undo = useConflictTexts.getState()[tabId]?.undo ?? [];
  const content = undo.at(-1);
  if (content !== undefined) changeConflict(tabId, { content, undo: undo.slice(0, -1) });
}

export function keepAllBoth(text: string): string {
  const { content, skipped } = resolveAllKeepBoth(text);
  if (skipped > 0) {
    toast.info(`${counted(skipped, 'conflict')} still need${skipped === 1 ? 's' : ''} a choice`, {
      description: 'Keeping both sides there would break the file, so pick Current or Incoming for them.',
    });
  }
  return content;
}

export const chooseOnAllCards = (tabId: string, choice: ConflictChoice): void =>
  choose(tabId, (content) => (choice === 'both' ? keepAllBoth(content) : applyChoiceToAll(content, choice)));

async function finish(tabId: string, description: string, place: Place): Promise<void> {
  toast.success('File resolved & staged', { description });
  await closeTab({ panelId: 'main', tabId });
  if (place.isUnchanged()) focusMainPanel();
  await refresh(cacheKeys.gitStatus(), cacheKeys.gitFileBlob());
}

export async function markResolved(conflict: ConflictFile, content: string): Promise<void> {
  const place = rememberPlace();
  const { tabId, file, repoPath } = conflict;
  const broken = isDocument(file) ? validatePelmFile(content).invalidBlocks : 0;
  if (broken > 0) {
    const [verb, pronoun] = broken === 1 ? ['does', 'it'] : ['do', 'them'];
    toast.error('This .pelm file is not valid yet', {
      description: `${counted(broken, 'block')} ${verb} not parse. Fix ${pronoun} in Source, then try again.`,
    });
    return;
  }
  const { git } = boundBridge();
  const outcome = await writeConflict(conflict, (text, loadedHash) =>
    git.saveResolvedFile(file, text.content, repoPath, loadedHash),
  );
  // What was typed during the save would go with the tab.
  if (outcome === 'saved' && useConflictTexts.getState()[tabId]?.content === content)
    await finish(tabId, fileName(file), place);
}

export const keepVersion = (
  { tabId, file, repoPath }: ConflictFile,
  side: 'current' | 'incoming',
): Promise<void> =>
  attemptGit('Could not resolve the conflict', async () => {
    const place = rememberPlace();
    await boundBridge().git.resolveBinaryConflict(file, side, repoPath);
    await finish(tabId, `${fileName(file)}: kept the ${side} version`, place);
  });
