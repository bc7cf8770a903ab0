/*
 * Draws the title bar's button, with a dot while an announcement is unseen. Pointing at it turns
 * and tints the icon, and the label appears only when the turn has ended. A click merely raises
 * the store's `openSignal`; the component that subscribes to it opens the dialog.
 */
import { Sparkles } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { IconButton } from '../elements/Button';
import { classes } from '../elements/classes';
import { useDebouncedCallback } from '../helpers/useDebouncedCallback';
import { useWhatsNewStore } from './useWhatsNewStore';

const LABEL = "What's New";
const TINT_MS = 1600;

export function WhatsNewButton(): ReactNode {
  const { hasUnseen, requestOpen } = useWhatsNewStore();
  const [turns, setTurns] = useState(0);
  const [isTinted, setIsTinted] = useState(false);
  // Goes from 'away' to 'turning' on entry and to 'labelled' when the transition ends. If the
  // pointer leaves in mid-turn, the late transition end finds 'away' and keeps it, so no label
  // pops up behind the pointer.
  const [hover, setHover] = useState<'away' | 'turning' | 'labelled'>('away');
  const endTint = useDebouncedCallback(() => setIsTinted(false), TINT_MS);
  const enter = () => {
    setHover('turning');
    // The count only grows, so each entry adds one full turn forwards, from 1turn to 2turn and so
    // on. Resetting it to 0 would spin the icon back.
    setTurns(turns + 1);
    setIsTinted(true);
    endTint();
  };
  return (
    <IconButton
      label={LABEL}
      className="group relative"
      onClick={requestOpen}
      onPointerEnter={enter}
      onPointerLeave={() => setHover('away')}
    >
      <Sparkles
        size={14}
        style={{ rotate: `${turns}turn` }}
        className={classes('transition-[rotate] duration-800 ease-in-out', isTinted && 'text-accent')}
        onTransitionEnd={() => setHover((now) => (now === 'away' ? now : 'labelled'))}
      />
      {hasUnseen && (
        <span className="absolute top-0.5 right-0.5 size-1.5 rounded-full bg-accent shadow-[0_0_4px_var(--accent)]" />
      )}
      <span
        className={classes(
          'pointer-events-none absolute top-full right-0 z-70 mt-1 hidden rounded border border-border bg-overlay px-2 py-1 text-xs whitespace-nowrap text-text transition duration-150 group-focus-visible:block starting:-translate-y-1 starting:opacity-0',
          hover === 'labelled' && 'block',
        )}
      >
        {LABEL}
      </span>
    </IconButton>
  );
}
