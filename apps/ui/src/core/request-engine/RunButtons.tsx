/*
 * Draws the run buttons that stand outside a request block: Run All above a document, and the one
 * on the card of a linked file. Both take state and actions from `useRunButton`, pass their
 * handler through `useRunPress` and turn into Stop while a run is under way.
 */
import { Play, Square } from 'lucide-react';
import { type MouseEvent, type ReactNode, useCallback, useSyncExternalStore } from 'react';
import { shortcutLabel } from '../commands/keyboardShortcuts';
import { sectionIndexAt, sectionsOf } from '../editors/pelmor/sections/sections';
import { usePelmorEditorStore } from '../editors/pelmor/usePelmorEditorStore';
import { IconButton } from '../elements/Button';
import { Tip } from '../elements/Tip';
import type { Slots } from '../slots/Slot';
import { useRunPress } from './useRunPress';
import { useRunButton } from './useSendRestRequest';

/** Above a document that has several sections. */
export function RunAllButton({ document }: Slots['documentActions']): ReactNode {
  // The store's editor may belong to another tab. It then counts as none, and the button hides
  // rather than run the wrong document.
  const editor = usePelmorEditorStore((store) =>
    store.editor?.storage.tabId === document.tabId ? store.editor : null,
  );
  const { isFetching, runAll, cancelRequest } = useRunButton(editor);
  // Kept the same between renders, since `useSyncExternalStore` subscribes anew whenever it is
  // given another function.
  const subscribe = useCallback(
    (listener: () => void) => {
      editor?.on('transaction', listener);
      return () => void editor?.off('transaction', listener);
    },
    [editor],
  );
  // The snapshot is a boolean, so a transaction that doesn't change it, such as typing within a
  // section, causes no new render by itself.
  const hasSeparator = useSyncExternalStore(
    subscribe,
    () => editor !== null && sectionsOf(editor.state.doc).length > 1,
  );
  const press = useRunPress(isFetching, isFetching ? cancelRequest : runAll);
  // Comes after the hooks, since React needs them to run in the same order on each render.
  if (!hasSeparator) return null;
  const tip = isFetching ? 'Stop the run' : `Run all requests (${shortcutLabel('RunAllRequests')})`;
  return (
    <Tip label={tip} side="bottom" align="end">
      <button
        type="button"
        onClick={press}
        className={`flex h-6 items-center gap-1 rounded px-1.5 hover:bg-hover ${isFetching ? 'text-error' : 'text-icon-success'}`}
      >
        {isFetching ? <Square size={11} /> : <Play size={11} />}
        {isFetching ? 'Stop' : 'Run All'}
      </button>
    </Tip>
  );
}

export function LinkedCardRunButton({ editor, node, getPos }: Slots['linkedCardActions']): ReactNode {
  const { isFetching, runSection, refetchFromElement, cancelRequest } = useRunButton(editor);
  // A link inside a preview has no position in the document.
  const runsSection = node.type.name === 'linkedFile' && editor.storage.tabId;
  const label = isFetching ? 'Stop' : runsSection ? 'Run section requests' : 'Run request';
  const press = useRunPress(isFetching, ({ currentTarget: button }: MouseEvent<HTMLElement>) => {
    // Comes before the choice between section and request, so that a press during a run stops it
    // and starts nothing, whichever kind of link it is.
    if (isFetching) return cancelRequest();
    // The position is asked for at the press, since edits may have moved the link after the card
    // was drawn.
    return runsSection
      ? runSection(sectionIndexAt(editor.state.doc, getPos() ?? 0))
      : refetchFromElement(button);
  });
  return (
    <Tip label={label} align="end">
      <IconButton label={label} onClick={press}>
        {isFetching ? <Square size={13} /> : <Play size={14} />}
      </IconButton>
    </Tip>
  );
}
