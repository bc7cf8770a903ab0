import { ListTree } from 'lucide-react';
import { lazy, type ReactNode, Suspense, useEffect } from 'react';
import { create } from 'zustand';
import { IconButton } from '../../../elements/Button';
import { ErrorBoundary } from '../../../elements/ErrorBoundary';
import { Tip } from '../../../elements/Tip';
import { useSettingsStore } from '../../../settings/settingsStore';
import { useActiveDocumentTab } from '../../../tabs/usePanelTabs';
import { usePelmorEditorStore } from '../usePelmorEditorStore';

const BlockOverview = lazy(() =>
  import('./BlockOverview').then(({ BlockOverview }) => ({ default: BlockOverview })),
);

const useIsOpen = create(() => false);

export function BlockOverviewToggle(): ReactNode {
  const isOffered = useSettingsStore(({ settings }) => settings?.editor.block_overview);
  const hasEditor = usePelmorEditorStore(({ editor }) => editor !== null);
  const isOpen = useIsOpen();
  useEffect(() => {
    if (!isOffered) useIsOpen.setState(false);
  }, [isOffered]);
  if (!isOffered || !hasEditor) return null;
  return (
    <Tip label="Block Overview" side="bottom" align="end">
      <IconButton
        label="Block Overview"
        className="ml-1"
        pressed={isOpen}
        onClick={() => useIsOpen.setState(!isOpen)}
      >
        <ListTree size={14} />
      </IconButton>
    </Tip>
  );
}

export function BlockOverviewColumn(): ReactNode {
  const editor = usePelmorEditorStore((store) => store.editor);
  const isOpen = useIsOpen();
  const { data: tab } = useActiveDocumentTab();
  if (!isOpen || !editor) return null;
  return (
    <nav
      aria-label="Outline"
      className="flex w-60 max-w-1/2 shrink-0 flex-col border-l border-border bg-panel"
    >
      {/* The editor of a hidden document couldn't follow a click. */}
      {(tab?.source ?? tab?.title)?.endsWith('.pelm') ? (
        <ErrorBoundary key={editor.storage.instanceId}>
          <Suspense>
            <BlockOverview editor={editor} />
          </Suspense>
        </ErrorBoundary>
      ) : (
        <div className="m-auto flex flex-col items-center gap-2 p-4 text-center text-text-muted">
          <ListTree size={20} className="opacity-50" />
          Open a .pelm file to see its blocks
        </div>
      )}
    </nav>
  );
}
