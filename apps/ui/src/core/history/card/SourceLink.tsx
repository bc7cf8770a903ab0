/*
 * Shows its children as a button that opens a source file in the main tab, or reports with a toast
 * that the file is gone. The file is looked up at the click, not when the link is drawn.
 */
import type { ReactNode } from 'react';
import { toast } from 'sonner';
import { bridge } from '../../bridge';
import { Tip } from '../../elements/Tip';
import { rememberPlace } from '../../focus/rememberPlace';
import { fileName, parentFolder } from '../../helpers/paths';
import { openFileInMainTab } from '../../tabs/openFileInMainTab';

async function openHistorySourceFile(path: string): Promise<void> {
  // Taken before the first await, since the focus may move while the file is looked up.
  const place = rememberPlace();
  if (await bridge.files.getFileExist(parentFolder(path), fileName(path)))
    await openFileInMainTab(path, { place });
  else toast.error('Could not open source file — it may have been moved or deleted.');
}

/**
 * `relative` keeps the button above the click area that a card stretches over its header.
 */
export function SourceLink({ path, children }: { path: string; children: ReactNode }): ReactNode {
  return (
    <Tip label="Open source file">
      <button
        type="button"
        onClick={() => openHistorySourceFile(path)}
        className="relative max-w-full truncate text-left hover:text-accent hover:underline"
      >
        {children}
      </button>
    </Tip>
  );
}
