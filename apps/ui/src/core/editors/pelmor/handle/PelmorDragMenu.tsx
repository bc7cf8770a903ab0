import type { Editor } from '@tiptap/core';
import { GripVertical } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { classes } from '../../../elements/classes';
import { markGettingStartedStep } from '../../../getting-started/useGettingStartedStore';
import { scrollerOf } from '../views/scrollerOf';
import { blockAtCursor, blockAtHeight, rectangleOf } from './blockPlaces';
import { DragPopoverContent } from './DragPopoverContent';
import { dragBlocks } from './dragBlocks';
import { useBlockMenuStore } from './useBlockMenuStore';

const CURSOR_DEBOUNCE_MS = 10;
const SCROLL_PAUSE_MS = 150;
const HANDLE_HEIGHT = 24;
const WITHOUT_HANDLE = new Set(['title', 'method', 'url']);

/** The grip beside the block under the pointer or with the cursor, whichever moved last; it drags, and opens a menu. */
export function PelmorDragMenu({ editor }: { editor: Editor }): ReactNode {
  const origin = useRef<HTMLDivElement>(null);
  const [handle, setHandle] = useState<{ pos: number; top: number } | null>(null);
  const [isOpen, setIsOpen] = useState(false);
  /** The height of the drop line; null while a drop would move nothing, undefined without a drag. */
  const [dropTop, setDropTop] = useState<number | null>();
  const isHeld = useRef(false);
  isHeld.current = isOpen || dropTop !== undefined;
  const fromOrigin = (y: number) => y - (origin.current?.getBoundingClientRect().top ?? 0);

  useEffect(() => {
    if (isOpen) markGettingStartedStep('blockMenu');
  }, [isOpen]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `fromOrigin` reads a ref
  useEffect(() => {
    const { view } = editor;
    const scroller = scrollerOf(view);
    const listening = new AbortController();
    const options = { signal: listening.signal, passive: true };
    let placed: number | undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let scrolledAt = 0;

    const place = (pos: number | undefined) => {
      const rectangle = pos === undefined ? undefined : rectangleOf(view, pos);
      if (pos === undefined || !rectangle) return;
      placed = pos;
      // Beside a block's first line or its header.
      const top = Math.round(
        fromOrigin(rectangle.top + (Math.min(rectangle.height, 34) - HANDLE_HEIGHT) / 2),
      );
      setHandle((before) => (before?.pos === pos && before.top === top ? before : { pos, top }));
    };
    // Measuring on every key would make the browser lay the document out twice.
    const follow = (pos: number | undefined) => !isHeld.current && pos !== placed && place(pos);
    const followCursor = () => {
      clearTimeout(timer);
      timer = setTimeout(() => editor.isDestroyed || follow(blockAtCursor(view)), CURSOR_DEBOUNCE_MS);
    };
    const followUpdate = () => {
      // The menu's actions rest on the document that it was opened on.
      setIsOpen(false);
      followCursor();
    };

    followCursor();
    editor.on('selectionUpdate', followCursor).on('update', followUpdate);
    view.dom.addEventListener('focusin', followCursor, options);
    scroller?.addEventListener(
      'scroll',
      ({ timeStamp }) => {
        scrolledAt = timeStamp;
      },
      options,
    );
    scroller?.addEventListener(
      'mousemove',
      ({ timeStamp, clientY }) =>
        timeStamp - scrolledAt > SCROLL_PAUSE_MS && follow(blockAtHeight(view, clientY)),
      options,
    );
    const resized = new ResizeObserver(() => {
      if (editor.isDestroyed || placed === undefined) return;
      const isBlock = placed < view.state.doc.content.size && view.state.doc.resolve(placed).depth === 0;
      place(isBlock ? placed : blockAtCursor(view));
    });
    resized.observe(view.dom);
    const stopRequests = useBlockMenuStore.subscribe(() => {
      place(blockAtCursor(view));
      setIsOpen(true);
    });
    return () => {
      clearTimeout(timer);
      listening.abort();
      resized.disconnect();
      stopRequests();
      editor.off('selectionUpdate', followCursor).off('update', followUpdate);
    };
  }, [editor]);

  const { doc } = editor.state;
  const node = handle && handle.pos < doc.content.size ? doc.nodeAt(handle.pos) : null;
  const press = (event: MouseEvent) => {
    if (event.button !== 0 || !handle) return;
    event.preventDefault();
    event.stopPropagation();
    const wasOpen = isOpen;
    dragBlocks(editor, handle.pos, event.nativeEvent, {
      onDrag: (y) => {
        setIsOpen(false);
        setDropTop(y === null ? null : fromOrigin(y));
      },
      onEnd: (wasDrag) => {
        setDropTop(undefined);
        setIsOpen(!wasDrag && !wasOpen);
      },
    });
  };

  return (
    <div ref={origin} className="pointer-events-none absolute inset-x-0 top-0 z-1">
      {typeof dropTop === 'number' && (
        <div
          data-drop-indicator
          style={{ top: dropTop - 1 }}
          className="absolute right-8 left-12 h-0.5 bg-accent before:absolute before:-top-0.5 before:-left-1 before:size-1.5 before:rounded-full before:bg-accent"
        />
      )}
      {handle && node && editor.isEditable && !WITHOUT_HANDLE.has(node.type.name) && (
        <DropdownMenu.Root modal={false} open={isOpen} onOpenChange={setIsOpen}>
          <DropdownMenu.Trigger
            aria-label="Block menu"
            tabIndex={-1}
            style={{ top: handle.top }}
            className={classes(
              'pointer-events-auto absolute left-2 flex h-6 w-5 cursor-grab items-center justify-center rounded text-text-muted hover:bg-hover hover:text-text data-[state=open]:bg-active',
              // It may appear below a mouse that is already pressed. As that moves on, it would select text.
              'in-active:not-active:pointer-events-none',
              dropTop !== undefined && 'invisible',
            )}
            // The menu opens on release, and only when the press was no drag.
            onPointerDown={press}
          >
            <GripVertical size={14} />
          </DropdownMenu.Trigger>
          <DropdownMenu.Portal>
            {isOpen && (
              <DragPopoverContent
                editor={editor}
                pos={handle.pos}
                node={node}
                close={() => setIsOpen(false)}
              />
            )}
          </DropdownMenu.Portal>
        </DropdownMenu.Root>
      )}
    </div>
  );
}
