import { toast } from 'sonner';
import { useActiveProject } from '../../project/useAppState';
import { friendlyGitError, gitErrorText, UNTRACKED_IN_THE_WAY } from '../data/friendlyGitError';
import { useCheckoutBranch, useCreateBranch, useCreateBranchFrom } from '../data/mutations';
import { closeBranchPicker } from './useBranchPickerStore';

function checkoutAdvice(text: string): string | null {
  return text.includes('would be overwritten by checkout') && !UNTRACKED_IN_THE_WAY.test(text)
    ? 'You have uncommitted changes that would be lost by switching. Commit or stash them first, then switch branches.'
    : null;
}

function creationAdvice(text: string, name: string): string | null {
  if (text.includes('already exists'))
    return `Branch "${name}" already exists. Pick a different name or switch to it instead.`;
  return /not a valid branch name|no name that git can take/.test(text)
    ? `"${name}" isn't a valid branch name. Avoid spaces and special characters such as ~ ^ : ? * [ \\.`
    : null;
}

const succeeded = (title: string, description: string) => () =>
  toast.success(title, { description, duration: 3000 });
const failed = (title: string, advice: (text: string) => string | null) => (error: unknown) =>
  toast.error(title, { description: advice(gitErrorText(error)) ?? friendlyGitError(error), duration: 6000 });

/** Each closes the picker at once; its toast comes with the core's answer. */
export function useBranchActions() {
  const project = useActiveProject();
  const { mutateAsync: checkout } = useCheckoutBranch();
  const { mutateAsync: create } = useCreateBranch();
  const { mutateAsync: createFrom } = useCreateBranchFrom();
  return {
    checkoutBranch(branch: string): void {
      closeBranchPicker();
      if (!project) return;
      void checkout(branch).then(
        succeeded('Branch switched', `Switched to branch "${branch}"`),
        failed("Couldn't switch branch", checkoutAdvice),
      );
    },
    /** From the current branch, unless a source is given. */
    createBranch(branch: string, fromBranch?: string): void {
      if (!branch || !project) return;
      closeBranchPicker();
      void (fromBranch ? createFrom({ branch, fromBranch }) : create(branch)).then(
        succeeded(
          'Branch created',
          fromBranch
            ? `Created "${branch}" from "${fromBranch}"`
            : `Created and switched to branch "${branch}"`,
        ),
        failed("Couldn't create branch", (text) => creationAdvice(text, branch)),
      );
    },
  };
}
