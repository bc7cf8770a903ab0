import { GitBranch } from 'lucide-react';
import type { ReactNode } from 'react';
import { shortcutLabel } from '../../commands/keyboardShortcuts';
import { KeyCombo } from '../../elements/KeyCombo';
import { Tip } from '../../elements/Tip';
import { useGitBranches } from '../data/queries';
import { Spinner } from '../elements/Spinner';
import { BranchPicker } from './BranchPicker';
import { toggleBranchPicker, useBranchPickerStore } from './useBranchPickerStore';

export default function BranchSwitcher(): ReactNode {
  const { data: list, isLoading } = useGitBranches();
  const isOpen = useBranchPickerStore((store) => store.isOpen);
  if (isLoading) {
    return (
      <span className="animate-late-in px-1.5">
        <Spinner size={12} />
      </span>
    );
  }
  if (list?.branches.length === 0) return null;
  const tip = (
    <span className="flex items-center gap-2">
      Checkout branch <KeyCombo keys={shortcutLabel('ToggleCheckoutBranch')} size="sm" />
    </span>
  );
  return (
    <>
      <Tip label={tip}>
        <button
          type="button"
          aria-haspopup="dialog"
          className="flex h-full max-w-56 min-w-0 items-center gap-1 px-1.5 hover:bg-hover hover:text-text"
          onClick={toggleBranchPicker}
        >
          <GitBranch size={13} className="shrink-0" />
          <span className="truncate">{list?.activeBranch || 'Branches'}</span>
        </button>
      </Tip>
      {isOpen && <BranchPicker list={list ?? { activeBranch: '', branches: [] }} />}
    </>
  );
}
