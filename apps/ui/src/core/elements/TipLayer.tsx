/*
 * Shows the tip held in the tip store as a fixed box beside its anchor, portalled into the body.
 * While the store has a tip, `TipLayer` mounts a `TipBox`, which places itself and links its text
 * to the anchor for screen readers. Pointer movement outside the anchor, a key press or scrolling
 * empties the store, and that unmounts the box with its listeners.
 */
import { flip, offset, shift, useFloating } from '@floating-ui/react-dom';
import { type ReactNode, useEffect, useId } from 'react';
import { createPortal } from 'react-dom';
import { hideTip, type ShownTip, useTipStore } from './tipStore';

const EDGE_PX = 6;
/**
 * Pixels along the anchor's edge: `start` moves the box 4 forward and `end` 4 back, so both move
 * inwards from the corner they align with.
 */
const ALONG_PX = { start: 4, center: 0, end: -4 };

/** An anchor can vanish under the pointer, and then tells nobody. */
function useHideWithoutAnchor(anchor: HTMLElement): void {
  useEffect(() => {
    const look = ({ target }: Event) => {
      if (!(target instanceof Node) || !anchor.contains(target)) hideTip();
    };
    // Capturing matters: scroll events of inner elements don't bubble up to the document, and a
    // handler that stops propagation would hide the others from it.
    document.addEventListener('pointermove', look, true);
    document.addEventListener('keydown', hideTip, true);
    document.addEventListener('scroll', hideTip, true);
    return () => {
      document.removeEventListener('pointermove', look, true);
      document.removeEventListener('keydown', hideTip, true);
      document.removeEventListener('scroll', hideTip, true);
    };
  }, [anchor]);
}

function TipBox({ anchor, label, side, align }: ShownTip): ReactNode {
  const id = useId();
  const { refs, floatingStyles } = useFloating({
    elements: { reference: anchor },
    strategy: 'fixed',
    placement: align === 'center' ? side : `${side}-${align}`,
    middleware: [
      offset({ mainAxis: 4, crossAxis: ALONG_PX[align] }),
      flip({ padding: EDGE_PX }),
      shift({ padding: EDGE_PX }),
    ],
  });
  useHideWithoutAnchor(anchor);
  useEffect(() => {
    anchor.setAttribute('aria-describedby', id);
    return () => anchor.removeAttribute('aria-describedby');
  }, [anchor, id]);

  return createPortal(
    <div
      ref={refs.setFloating}
      id={id}
      role="tooltip"
      style={floatingStyles}
      className="pointer-events-none z-70 max-w-80 rounded border border-border bg-overlay px-2 py-1 text-xs text-text shadow-md shadow-ui-shadow"
    >
      {label}
    </div>,
    document.body,
  );
}

/** The window's one tooltip. */
export function TipLayer(): ReactNode {
  const tip = useTipStore((store) => store.tip);
  return tip && <TipBox {...tip} />;
}
