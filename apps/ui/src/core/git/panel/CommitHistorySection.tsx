import {
  ArrowDown,
  ArrowUp,
  CloudDownload,
  GitCommitHorizontal,
  LocateFixed,
  type LucideIcon,
  RefreshCw,
} from 'lucide-react';
import {
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react';
import { ScmIconButton } from '../elements/ScmIconButton';
import { CollapsibleRegion, SectionHeader } from '../elements/Section';
import { CommitHistory } from '../history/CommitHistory';
import {
  COMMIT_HISTORY_KEY_STEP,
  COMMIT_HISTORY_MIN_HEIGHT,
  measurePane,
  useCommitHistoryHeightStore,
} from './commitHistoryHeight';
import type { RemoteActions } from './useRemoteActions';

interface HandleProps {
  pane: RefObject<HTMLElement | null>;
  /** The height under the pointer; null when the drag has ended. */
  onDrag: (height: number | null) => void;
}

function CommitHistoryResizeHandle({ pane, onDrag }: HandleProps): ReactNode {
  const setHeight = useCommitHistoryHeightStore((store) => store.setHeight);
  const [shown, setShown] = useState(COMMIT_HISTORY_MIN_HEIGHT);
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => setShown(Math.round(entry?.contentRect.height ?? 0)));
    if (pane.current) observer.observe(pane.current);
    return () => observer.disconnect();
  }, [pane]);
  const drag = useRef<{ heightAt: (y: number) => number; last: number | null } | null>(null);

  function press(event: PointerEvent): void {
    if (event.button !== 0 || !pane.current) return;
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    const measured = measurePane(pane.current);
    const top = event.clientY;
    drag.current = { heightAt: (y) => measured.clamp(measured.height + top - y), last: null };
  }
  function move({ clientY }: PointerEvent): void {
    if (!drag.current) return;
    drag.current.last = drag.current.heightAt(clientY);
    onDrag(drag.current.last);
  }
  function release(): void {
    if (drag.current?.last) setHeight(drag.current.last);
    drag.current = null;
    onDrag(null);
  }
  function step(event: KeyboardEvent): void {
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!direction || !pane.current) return;
    event.preventDefault();
    const measured = measurePane(pane.current);
    setHeight(measured.clamp(measured.height + direction * COMMIT_HISTORY_KEY_STEP));
  }

  return (
    <hr
      tabIndex={0}
      aria-label="Resize commit history"
      aria-orientation="horizontal"
      aria-valuemin={COMMIT_HISTORY_MIN_HEIGHT}
      aria-valuenow={shown}
      aria-valuetext={`${shown} pixels`}
      title="Drag to resize. Double-click to reset."
      className="absolute inset-x-0 -top-0.5 z-10 h-1 cursor-row-resize border-0 transition-colors outline-none hover:bg-accent hover:delay-200 focus-visible:bg-accent active:bg-accent"
      onPointerDown={press}
      onPointerMove={move}
      onLostPointerCapture={release}
      onKeyDown={step}
      onDoubleClick={() => setHeight(null)}
    />
  );
}

function CommitHistoryToolbar({
  remote,
  onGoToCurrent,
}: {
  remote: RemoteActions;
  onGoToCurrent: () => void;
}): ReactNode {
  const transfer = (
    name: string,
    busyName: string,
    Icon: LucideIcon,
    isBusy: boolean,
    run: () => unknown,
  ) => (
    <ScmIconButton
      label={remote.url ? (isBusy ? busyName : name) : `${name} (no remote configured)`}
      disabled={!remote.url || isBusy}
      onClick={run}
    >
      <Icon size={14} className={isBusy ? 'animate-pulse' : undefined} />
    </ScmIconButton>
  );
  return (
    <>
      <ScmIconButton label="Go to current commit" onClick={onGoToCurrent}>
        <LocateFixed size={14} />
      </ScmIconButton>
      {transfer('Fetch', 'Fetching…', CloudDownload, remote.isFetching, remote.fetch)}
      {transfer('Pull', 'Pulling…', ArrowDown, remote.isPulling, remote.pull)}
      {transfer('Push', 'Pushing…', ArrowUp, remote.isPushing, remote.push)}
      <ScmIconButton
        label={remote.isRefreshing ? 'Refreshing…' : 'Refresh'}
        disabled={remote.isRefreshing}
        onClick={remote.refresh}
      >
        <RefreshCw size={13} className={remote.isRefreshing ? 'animate-spin' : undefined} />
      </ScmIconButton>
    </>
  );
}

export function CommitHistorySection({ remote }: { remote: RemoteActions }): ReactNode {
  const [open, setOpen] = useState(true);
  const [revealHead, setRevealHead] = useState(0);
  const [dragged, setDragged] = useState<number | null>(null);
  const stored = useCommitHistoryHeightStore((store) => store.height);
  const pane = useRef<HTMLDivElement>(null);
  const height = dragged ?? stored;
  return (
    <section data-scm-history className="relative shrink-0 border-t border-border">
      {open && <CommitHistoryResizeHandle pane={pane} onDrag={setDragged} />}
      <SectionHeader
        open={open}
        onToggle={() => setOpen(!open)}
        wraps
        actions={
          open && (
            <div className="flex">
              <CommitHistoryToolbar remote={remote} onGoToCurrent={() => setRevealHead(revealHead + 1)} />
            </div>
          )
        }
      >
        <GitCommitHorizontal size={14} className="shrink-0" />
        <span className="truncate">Commit History</span>
      </SectionHeader>
      <CollapsibleRegion open={open}>
        <div
          ref={pane}
          className="flex flex-col"
          style={height ? { height, maxHeight: '70vh' } : { maxHeight: 'min(18rem, 40vh)' }}
        >
          <CommitHistory revealHead={revealHead} />
        </div>
      </CollapsibleRegion>
    </section>
  );
}
