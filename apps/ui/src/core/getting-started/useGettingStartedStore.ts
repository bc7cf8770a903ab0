/*
 * Keeps the progress of the getting-started tour in a zustand store, which starts from the stored
 * JSON as filtered by restoreProgress. The actions change the state in memory; once
 * followGettingStarted has subscribed, changes made in this window are also written to storage and
 * the end of the tour is noticed. Changes by other windows arrive through the storage event and
 * are taken over without being written back.
 */
import { toast } from 'sonner';
import { create } from 'zustand';
import { counted } from '../helpers/counted';
import { readStoredJson, writeStored } from '../storage';
import {
  allStepsDone,
  type DoneSteps,
  GETTING_STARTED_STEPS,
  type StepId,
  stepById,
} from './gettingStartedSteps';

const STORAGE_KEY = 'pelmor-getting-started';
/**
 * A record below version 2 gives up visible alone, version 2 adds done, and version 3 adds
 * expanded and tipStep. Raising this number makes restoreProgress drop those last two from older
 * records.
 */
const VERSION = 3;

interface Progress {
  done: DoneSteps;
  /** The tour runs: the playground shows its card. */
  visible: boolean;
  expanded: boolean;
  tipStep: StepId | null;
  tipDone: boolean;
}

interface GettingStartedStore extends Progress {
  markDone(id: StepId): void;
  toggleStep(id: StepId): void;
  setVisible(visible: boolean): void;
  setExpanded(expanded: boolean): void;
  showTip(id: StepId): void;
  closeTip(): void;
  begin(): void;
}

const NO_TIP = { tipStep: null, tipDone: false };

export function restoreProgress(stored: unknown): Progress {
  const { state, version = 0 } = (stored ?? {}) as { state?: Partial<Progress>; version?: number };
  const ids = GETTING_STARTED_STEPS.map(({ id }) => id);
  const done: DoneSteps = Object.fromEntries(
    ids.filter((id) => version >= 2 && state?.done?.[id]).map((id) => [id, true]),
  );
  const current = version >= VERSION ? state : undefined;
  const tipStep = ids.find((id) => id === current?.tipStep) ?? null;
  const progress = {
    done,
    visible: state?.visible === true,
    expanded: current?.expanded === true,
    tipStep,
    tipDone: tipStep !== null && done[tipStep] === true,
  };
  // Progress with all steps done comes back hidden, so a finished tour does not reappear at the
  // next start.
  return allStepsDone(done) && progress.visible ? { ...progress, visible: false, expanded: false } : progress;
}

export const useGettingStartedStore = create<GettingStartedStore>()((set, get) => {
  // An open tip follows along if it belongs to the changed step; otherwise the spread of false
  // adds nothing.
  const mark = (id: StepId, isDone: boolean) =>
    set(({ done, tipStep }) => ({
      done: { ...done, [id]: isDone },
      ...(tipStep === id && { tipDone: isDone }),
    }));
  return {
    ...restoreProgress(readStoredJson(STORAGE_KEY)),
    // A step already done causes no set, and so no write to storage.
    markDone: (id) => void (get().done[id] || mark(id, true)),
    toggleStep: (id) => mark(id, !get().done[id]),
    // Hiding the card also closes a tip that points at it.
    setVisible: (visible) =>
      set(({ tipStep }) => ({
        visible,
        ...(!visible && tipStep && stepById(tipStep).target === 'card' && NO_TIP),
      })),
    setExpanded: (expanded) => set({ expanded }),
    showTip: (tipStep) => set({ tipStep, tipDone: get().done[tipStep] === true }),
    closeTip: () => set(NO_TIP),
    begin: () => set({ visible: true }),
  };
});

export const markGettingStartedStep = (id: StepId): void => useGettingStartedStore.getState().markDone(id);

export function finishTour(): void {
  const { done } = useGettingStartedStore.getState();
  const left = GETTING_STARTED_STEPS.filter(({ id }) => !done[id]).length;
  useGettingStartedStore.setState({ ...NO_TIP, visible: false, expanded: false });
  const description = 'Reopen the checklist any time from Help → Getting Started Checklist.';
  if (left === 0) toast.success("You've finished the tour", { description });
  else toast.info(`That was the tour, with ${counted(left, 'step')} left to do`, { description });
}

/**
 * An open tip holds the end back: after the last step is done, the tour is over once its tip is
 * closed.
 */
const isOver = ({ done, tipStep }: Progress) => tipStep === null && allStepsDone(done);

/** Keeps the progress, and ends the tour with its last step. */
export function followGettingStarted(): void {
  let isAdopting = false;
  useGettingStartedStore.subscribe((state, previous) => {
    if (isAdopting) return;
    // Written before finishTour, whose setState runs this listener again and writes the hidden
    // state. The other way round, the older state would be stored last.
    writeStored(STORAGE_KEY, JSON.stringify({ state, version: VERSION }));
    if (state.visible && isOver(state) && !isOver(previous)) finishTour();
  });
  // Windows share the storage: one that kept its own marks would write them over those of another.
  window.addEventListener('storage', ({ key }) => {
    if (key !== STORAGE_KEY) return;
    const { done, visible } = restoreProgress(readStoredJson(STORAGE_KEY));
    // Listeners run inside setState, so the flag covers just this change: it is not written back,
    // and the closing toast is not shown here too. The fields expanded and tipStep stay this
    // window's own.
    isAdopting = true;
    useGettingStartedStore.setState(({ tipStep }) => ({
      done,
      visible,
      tipDone: Boolean(tipStep && done[tipStep]),
    }));
    isAdopting = false;
  });
}
