import { ListTree } from 'lucide-react';
import { lazy, type ReactNode, Suspense, useEffect } from 'react';
import { create } from 'zustand';
import { IconButton } from '../../../elements/Button';
import { ErrorBoundary } from '../../../elements/ErrorBoundary';
import { Tip } from '../../../elements/Tip';
import { useSettingsStore } from '../../../settings/settingsStore';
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
  if (!isOpen || !editor) return null;
  return (
    <nav
      aria-label="Outline"
      className="flex w-60 max-w-1/2 shrink-0 flex-col border-l border-border bg-panel"
    >
      <ErrorBoundary key={editor.storage.instanceId}>
        <Suspense>
          <BlockOverview editor={editor} />
        </Suspense>
      </ErrorBoundary>
    </nav>
  );
}
