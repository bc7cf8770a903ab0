/*
 * Shows the current step's tip beside what it speaks of, or a small box that leads back when
 * another document is in front. The step comes from the store and is checked against the active
 * tab and its editor on every render, so changing tabs alone can pause the tip or bring it back. A
 * tip in place has a ring around its target, closes on Escape and offers the way to the steps
 * before and after. While this is mounted, other tips are suspended and the what's-new store knows
 * that the tour is on.
 */
import type { PanelTabType } from '@pelmor/contract';
import type { Editor } from '@tiptap/core';
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { usePelmorEditorStore } from '../editors/pelmor/usePelmorEditorStore';
import { classes } from '../elements/classes';
import { suspendTips } from '../elements/tipStore';
import {
  GETTING_STARTED_STEPS,
  type StepId,
  stepById,
  stepIndex,
} from '../getting-started/gettingStartedSteps';
import { finishTour, useGettingStartedStore } from '../getting-started/useGettingStartedStore';
import { useActiveTab } from '../tabs/usePanelTabs';
import { useWhatsNewStore } from '../whats-new/useWhatsNewStore';
import { type Box, POPUPS, TOUR_SPOTLIGHT_PADDING } from './placeTourTip';
import { STEP_TIPS } from './stepTips';
import { OpenFileButton, TipBox, TipButton, TipIconButton, tipColors } from './TipBox';
import { TipText } from './TipText';
import { nextTip, stepTip } from './tourActions';
import { isPelmTab, isStartScreen } from './tourTabs';
import { useTipPlacement } from './useTipPlacement';

/** Longer than the next step's document takes to open. */
const PAUSE_DELAY_MS = 400;
const ADVANCE_DELAY_MS = 700;

/**
 * The arrow is a square turned by 45 degrees, so each entry draws just the two borders that meet
 * at the outward corner: top and left for one that points up.
 */
const ARROWS = {
  up: '-top-[5.5px] left-[22px] border-t border-l',
  left: 'top-[22px] -left-[5.5px] border-b border-l',
  right: '-right-[5.5px] bottom-[22px] border-t border-r',
};

function closeOnEscape({ key, defaultPrevented, target }: KeyboardEvent): void {
  // An Escape that another handler has already used mustn't end the tour as well.
  if (key !== 'Escape' || defaultPrevented) return;
  // Editable text, form fields, the shell and open popups have their own use for Escape, so there
  // the tour stays.
  const hasOwnUse =
    target instanceof HTMLElement &&
    (target.isContentEditable || target.closest(`input, textarea, select, [data-shell], ${POPUPS}`));
  if (!hasOwnUse) useGettingStartedStore.getState().closeTip();
}

/** The page that the `plugins` step opens is what the next step is about. */
function useAutoAdvance(id: StepId, isDone: boolean): void {
  const before = useRef({ id, isDone });
  useEffect(() => {
    // The id must be unchanged too. Going from an open step to `plugins` when that is already done
    // also turns `isDone` from false to true, but nothing was finished there, and the tour must
    // not run on.
    const hasTurnedDone = before.current.id === id && !before.current.isDone && isDone;
    before.current = { id, isDone };
    if (id !== 'plugins' || !hasTurnedDone) return;
    const timer = setTimeout(nextTip, ADVANCE_DELAY_MS);
    // If the user moves on within the delay, the timer is cleared, so the tour doesn't skip a
    // step.
    return () => clearTimeout(timer);
  }, [id, isDone]);
}

/** Not by its distances from the right and the bottom, which change with the window while the spot stays. */
function ringAround(spot: Box) {
  // Cuts the ring off at the window's edges. With a padding of 4, a spot from 2 to 50 across gives
  // a left of 0, not -2, and a width of 54.
  const top = Math.max(0, spot.top - TOUR_SPOTLIGHT_PADDING);
  const left = Math.max(0, spot.left - TOUR_SPOTLIGHT_PADDING);
  return {
    top,
    left,
    width: Math.min(innerWidth, spot.right + TOUR_SPOTLIGHT_PADDING) - left,
    height: Math.min(innerHeight, spot.bottom + TOUR_SPOTLIGHT_PADDING) - top,
  };
}

function ShownTip({
  id,
  editor,
  tabType,
}: {
  id: StepId;
  editor: Editor | null;
  tabType?: PanelTabType;
}): ReactNode {
  const isDone = useGettingStartedStore((store) => store.tipDone);
  const box = useRef<HTMLDivElement>(null);
  const isEnvEditorOpen = tabType === 'environmentEditor';
  const placement = useTipPlacement(id, editor, isEnvEditorOpen, box);
  useAutoAdvance(id, isDone);
  useEffect(() => {
    window.addEventListener('keydown', closeOnEscape);
    return () => window.removeEventListener('keydown', closeOnEscape);
  }, []);
  // The hooks above run all the same, so Escape ends the tour even while there is no place for the
  // tip.
  if (!placement) return null;

  const { spot, tip } = placement;
  const isLast = stepIndex(id) === GETTING_STARTED_STEPS.length - 1;
  // The ring lets the pointer through, so the marked element can still be clicked. The `aria-live`
  // element stays while its content changes, which is what gets the switch to the done text
  // announced.
  return (
    <>
      {spot && !isDone && !(id === 'writeEnv' && isEnvEditorOpen) && (
        <div
          aria-hidden
          className="pointer-events-none fixed z-30 rounded-md border-2 border-accent"
          style={ringAround(spot)}
        />
      )}
      <TipBox
        ref={box}
        step={id}
        state={isDone ? 'done' : undefined}
        style={{ top: tip.top, left: tip.left }}
      >
        {tip.arrow && (
          <span className={classes('absolute size-2.5 rotate-45', tipColors, ARROWS[tip.arrow])} />
        )}
        <div aria-live="polite" className="flex flex-col gap-1.5">
          {isDone ? <p>{STEP_TIPS[id].done}</p> : <TipText id={id} tabType={tabType} />}
        </div>
        <div className="-mr-1.5 flex items-center">
          <div className="mr-auto flex">
            {isDone && (
              <TipButton onClick={isLast ? finishTour : nextTip}>{isLast ? 'Finish' : 'Next →'}</TipButton>
            )}
          </div>
          <TipIconButton
            aria-label="Previous tip"
            disabled={stepIndex(id) === 0}
            onClick={() => void stepTip(-1)}
          >
            <ChevronLeft size={14} />
          </TipIconButton>
          <TipIconButton aria-label="Next tip" disabled={isLast} onClick={() => void stepTip(1)}>
            <ChevronRight size={14} />
          </TipIconButton>
        </div>
      </TipBox>
    </>
  );
}

function PausedTip({ id }: { id: StepId }): ReactNode {
  const [isShown, setIsShown] = useState(false);
  useEffect(() => {
    // Mounting starts the delay, and unmounting before its end means that the box never shows.
    // Going straight from one paused step to another keeps the component, so the box then stays up
    // without a new wait.
    const timer = setTimeout(() => setIsShown(true), PAUSE_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    isShown && (
      <TipBox step={id} state="paused" className="right-6 bottom-20">
        <p>This step is in {stepById(id).file}.</p>
        <OpenFileButton id={id} />
      </TipBox>
    )
  );
}

/** The tip of the tour's current step, or a way back to its document. */
export default function TourCoachTip(): ReactNode {
  const id = useGettingStartedStore((store) => store.tipStep);
  const tab = useActiveTab('main');
  // For a moment after a change of tabs, the active editor is still that of the tab before.
  const editor = usePelmorEditorStore(({ editor }) =>
    editor && !editor.isDestroyed && editor.storage.tabId === tab?.id ? editor : null,
  );
  useEffect(() => {
    // Lasts as long as the component is mounted, even when it draws nothing. The cleanup must undo
    // both calls, or ordinary tips would stay suspended after the tour.
    const { setOnboardingActive } = useWhatsNewStore.getState();
    setOnboardingActive(true);
    suspendTips(true);
    return () => {
      setOnboardingActive(false);
      suspendTips(false);
    };
  }, []);
  if (!id || isStartScreen(tab)) return null;

  const { file, target } = stepById(id);
  // A step with a file needs that very document in front: a tab of the right kind whose title is
  // the file's name.
  if (file && !(isPelmTab(tab) && tab?.title === file)) return <PausedTip id={id} />;
  // The document is in front but its editor isn't ready, so nothing is drawn rather than a tip
  // placed by the wrong one.
  if (target === 'editor' && !editor) return null;
  return <ShownTip id={id} editor={target === 'editor' ? editor : null} tabType={tab?.type} />;
}
