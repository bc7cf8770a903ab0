/*
 * Stacks the repository switcher above the source control panel; the panel scrolls in the
 * remaining height while the switcher stays put.
 */
import type { ReactNode } from 'react';
import { SourceControlPanel } from './panel/SourceControlPanel';
import { RepositorySwitcher } from './pickers/RepositorySwitcher';

export default function SourceControlView(): ReactNode {
  return (
    <div className="flex h-full flex-col">
      <RepositorySwitcher />
      <div className="min-h-0 flex-1 overflow-y-auto">
        <SourceControlPanel />
      </div>
    </div>
  );
}
