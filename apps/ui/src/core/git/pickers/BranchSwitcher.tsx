import { GitBranch } from 'lucide-react';
import type { ReactNode } from 'react';
import { StatusButton } from '../../layout/StatusButton';
import { useGitBranches } from '../data/queries';
import { Spinner } from '../elements/Spinner';
import { branchPicker } from './useBranchPickerStore';

export default function BranchSwitcher(): ReactNode {
  const { data: list, isLoading } = useGitBranches();
  if (isLoading) {
    return (
      <span className="animate-late-in px-1.5">
        <Spinner size={12} />
      </span>
    );
  }
  if (list?.branches.length === 0) return null;
  return (
    <StatusButton
      tip="Checkout branch"
      shortcut="ToggleCheckoutBranch"
      icon={<GitBranch size={13} />}
      aria-haspopup="dialog"
      onClick={branchPicker.open}
    >
      <span className="max-w-48 truncate max-sm:max-w-20">{list?.activeBranch || 'Branches'}</span>
    </StatusButton>
  );
}
