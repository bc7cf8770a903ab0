/*
 * Holds the frame that the tour's tips are drawn in, and the buttons that go inside it. A step's
 * id is enough to fill the header: the title comes from the table of tips, the position from the
 * list of steps. The caller supplies the place and the content, and the close button ends the tour
 * through the store.
 */
import { CircleCheck, Compass, FileText, X } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { classes } from '../elements/classes';
import {
  GETTING_STARTED_STEPS,
  type StepId,
  stepById,
  stepIndex,
} from '../getting-started/gettingStartedSteps';
import { useGettingStartedStore } from '../getting-started/useGettingStartedStore';
import { TOUR_TIP_WIDTH } from './placeTourTip';
import { STEP_TIPS } from './stepTips';
import { requestTip } from './tourActions';

/** Dark in every theme, to stand apart from the menus and dialogs that it speaks of. */
export const tipColors = 'border-accent bg-[#1b2029]';

/**
 * The properties come last, so a `className` given here replaces the whole look instead of adding
 * to it.
 */
export const TipButton = (properties: ComponentProps<'button'>): ReactNode => (
  <button
    type="button"
    className="inline-flex h-6 items-center gap-1.5 self-start rounded bg-white px-2.5 text-sm font-medium text-black outline-offset-1 outline-white hover:bg-white/85"
    {...properties}
  />
);

export const TipIconButton = (properties: ComponentProps<'button'>): ReactNode => (
  <button
    type="button"
    className="flex size-6 items-center justify-center rounded text-white/70 outline-white enabled:hover:bg-white/10 enabled:hover:text-white disabled:opacity-40"
    {...properties}
  />
);

/**
 * Asks for the step's tip unless the caller brings its own action. The label names the step's
 * file, so this suits only steps that have one.
 */
export const OpenFileButton = ({ id, onClick }: { id: StepId; onClick?(): void }): ReactNode => (
  <TipButton onClick={onClick ?? (() => void requestTip(id))}>
    <FileText size={13} /> Open {stepById(id).file}
  </TipButton>
);

interface TipBoxProps extends ComponentProps<'div'> {
  step: StepId;
  /**
   * Left out while the step is still to be done.
   */
  state?: 'done' | 'paused';
}

/** The frame of a tip. Pressing it leaves the focus and the editor's selection where they are. */
export function TipBox({ step, state, className, style, children, ...properties }: TipBoxProps): ReactNode {
  const { title } = STEP_TIPS[step];
  // A caller's style can override the width, and its own `onMouseDown` would replace the one that
  // keeps the focus in the editor. The counter adds one to a zero-based index, so index 2 reads as
  // 3.
  return (
    <div
      role="dialog"
      aria-label={title}
      style={{ width: TOUR_TIP_WIDTH, ...style }}
      className={classes(
        'fixed z-30 flex flex-col gap-1.5 rounded-md border px-3 pt-1.5 pb-2 text-white/85 shadow-xl shadow-ui-shadow',
        tipColors,
        className,
      )}
      onMouseDown={(event) => event.preventDefault()}
      {...properties}
    >
      <div className="-mr-1.5 flex items-center gap-1.5 text-sm text-white/70">
        {state === 'done' ? <CircleCheck size={14} className="text-[#6fdc96]" /> : <Compass size={14} />}
        <span className="mr-auto">
          {stepIndex(step) + 1} of {GETTING_STARTED_STEPS.length}
          {state === 'paused' && ' · paused'}
          {state === 'done' && <span className="ml-2 font-medium text-[#6fdc96]">Done</span>}
        </span>
        <TipIconButton
          aria-label="End the tour"
          title="End the tour"
          onClick={useGettingStartedStore.getState().closeTip}
        >
          <X size={14} />
        </TipIconButton>
      </div>
      <h2 className="font-semibold text-white">{title}</h2>
      {children}
    </div>
  );
}
