/*
 * Provides the button that opens the outline and the column that shows it. Both read one small
 * store, since they are rendered in different places of the main panel. The button appears only if
 * the setting is on and there is an editor; the column watches the width of its parent and moves
 * from the side to below when that gets narrow.
 */
import { ListTree } from 'lucide-react';
import { lazy, type ReactNode, Suspense, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { create } from 'zustand';
import { IconButton } from '../../../elements/Button';
import { classes } from '../../../elements/classes';
import { ErrorBoundary } from '../../../elements/ErrorBoundary';
import { Tip } from '../../../elements/Tip';
import { useSettingsStore } from '../../../settings/settingsStore';
import { useActiveDocumentTab } from '../../../tabs/usePanelTabs';
import { usePelmorEditorStore } from '../usePelmorEditorStore';

/**
 * Loaded when the column first renders it. `lazy` expects a default export, so the named one is
 * wrapped.
 */
const BlockOverview = lazy(() =>
  import('./BlockOverview').then(({ BlockOverview }) => ({ default: BlockOverview })),
);

const useIsOpen = create(() => false);
/** Pixels, in which a document and its outline have no room beside each other. */
const NARROW = 480;

export function BlockOverviewToggle(): ReactNode {
  const isOffered = useSettingsStore(({ settings }) => settings?.editor.block_overview);
  const hasEditor = usePelmorEditorStore(({ editor }) => editor !== null);
  const isOpen = useIsOpen();
  useEffect(() => {
    // With the setting off the button disappears, and an open column could no longer be closed by
    // it.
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

/**
 * The error boundary is keyed by the editor's instance, so an error in one editor's outline
 * doesn't linger when another editor takes its place.
 */
export function BlockOverviewColumn(): ReactNode {
  const editor = usePelmorEditorStore((store) => store.editor);
  const isOpen = useIsOpen();
  const { data: tab } = useActiveDocumentTab();
  const column = useRef<HTMLElement>(null);
  const [isBelow, setIsBelow] = useState(false);
  const isShown = isOpen && editor !== null;
  // Runs again whenever the column appears, because its element exists only while it is shown.
  useLayoutEffect(() => {
    const panel = isShown && column.current?.parentElement;
    if (!panel) return;
    // Measures the parent, whose width includes the document; the column's own width changes with
    // the result. At 479 pixels the column goes below, at 480 it stays beside. Observing also
    // reports once at the start, which sets the first layout.
    const observer = new ResizeObserver(() => setIsBelow(panel.clientWidth < NARROW));
    observer.observe(panel);
    return () => observer.disconnect();
  }, [isShown]);
  // Stays below the hooks, which must run in the same order on every render.
  if (!isShown) return null;
  return (
    <nav
      aria-label="Outline"
      ref={column}
      data-is-below={isBelow || undefined}
      className={classes(
        'flex shrink-0 flex-col border-border bg-panel',
        isBelow ? 'h-2/5 border-t' : 'w-60 max-w-1/2 border-l',
      )}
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
