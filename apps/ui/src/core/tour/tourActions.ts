/*
 * Moves the tour along: picks the step, shows its tip and opens the document it speaks of.
 * `showTips`, `showGettingStartedChecklist` and `sendFirstRequest` open the playground before
 * anything else, since the step files are looked up in the active project. From there `resumeTour`
 * and `nextTip` choose a step, and `requestTip` sets it in the shared store and then opens its
 * file.
 */
import type { PanelTab } from '@pelmor/contract';
import { toast } from 'sonner';
import { bridge } from '../bridge';
import { rememberPlace } from '../focus/rememberPlace';
import {
  allStepsDone,
  GETTING_STARTED_STEPS,
  PLAYGROUND_MARKER_FILE,
  type StepId,
  stepById,
  stepIndex,
} from '../getting-started/gettingStartedSteps';
import { finishTour, useGettingStartedStore } from '../getting-started/useGettingStartedStore';
import { showLeftPanel } from '../panels/leftPanel';
import { cachedProject } from '../project/useAppState';
import { openFileWhereItLies } from '../tabs/openFileInMainTab';
import { ensurePlaygroundOpen, openPlaygroundProject } from './playground';
import { saveTourFiles } from './saveTourFiles';
import { isPelmTab, isStartScreen } from './tourTabs';

/**
 * Kept as a function so that each call reads the current state; a value kept across an `await`
 * could be out of date.
 */
const tour = useGettingStartedStore.getState;

async function getActiveMainTab(): Promise<PanelTab | null> {
  const { tabs, activeTabId } = await bridge.state.getPanelTabs('main');
  return tabs?.find(({ id }) => id === activeTabId) ?? null;
}

async function openTourStepFile(id: StepId): Promise<void> {
  // Taken before the first `await`, since the focus may move while files are saved and looked up.
  const place = rememberPlace();
  await saveTourFiles();
  const tab = await getActiveMainTab();
  // No tip shows on the Start tab, so a step without a document leaves it for the last one that had one.
  const { file } = isStartScreen(tab)
    ? (GETTING_STARTED_STEPS.slice(0, stepIndex(id) + 1).findLast((step) => step.file) ?? {})
    : stepById(id);
  const project = cachedProject();
  // Leaves the tabs alone when there is nothing to open, the file is already in front, or the
  // project doesn't have it.
  if (!file || !project || tab?.title === file || !(await bridge.files.getFileExist(project, file))) return;
  await openFileWhereItLies(await bridge.utils.pathJoin(project, file), place);
}

export async function requestTip(id: StepId): Promise<void> {
  tour().showTip(id);
  // The tip speaks of the card, which the user may have dismissed.
  if (stepById(id).target === 'card') tour().setVisible(true);
  await openTourStepFile(id);
  // The active tab is read again here, because opening the file may have changed it.
  if (stepById(id).target === 'editor' && !isPelmTab(await getActiveMainTab()))
    toast.info('Open a .pelm file to see this tip', {
      description: 'The tour files are in your playground project.',
    });
}

/** Goes to the next step that isn't done, past the end to those that were skipped. */
export async function nextTip(): Promise<void> {
  const { done, tipStep } = tour();
  // With the tip at index 3, the search runs from 4 to the end and then from 0 to 3. The current
  // step is left out even if it isn't done, so when it is the last one open, the tour finishes.
  const after = stepIndex(tipStep) + 1;
  const next = [...GETTING_STARTED_STEPS.slice(after), ...GETTING_STARTED_STEPS.slice(0, after)].find(
    ({ id }) => !done[id] && id !== tipStep,
  );
  return next ? requestTip(next.id) : finishTour();
}

export async function stepTip(delta: number): Promise<void> {
  const { tipStep } = tour();
  // Stepping past either end gives `undefined`, and the tip stays where it is.
  const step = tipStep && GETTING_STARTED_STEPS[stepIndex(tipStep) + delta];
  if (step) await requestTip(step.id);
}

async function replayTour(): Promise<void> {
  useGettingStartedStore.setState({
    visible: true,
    expanded: false,
    done: {},
    tipStep: null,
    tipDone: false,
  });
  await nextTip();
}

async function resumeTour(): Promise<void> {
  // With everything done there is no step to resume, and `nextTip` would just finish the tour, so
  // progress is cleared first.
  if (allStepsDone(tour().done)) return replayTour();
  // With its tip left open, `nextTip` would skip the step at which the user stopped.
  useGettingStartedStore.setState({ visible: true, tipStep: null, tipDone: false });
  await nextTip();
}

export async function showTips(): Promise<void> {
  if (await ensurePlaygroundOpen()) await resumeTour();
}

async function openFirstDocument(playground: string): Promise<void> {
  const place = rememberPlace();
  await openFileWhereItLies(await bridge.utils.pathJoin(playground, PLAYGROUND_MARKER_FILE), place);
}

export async function showGettingStartedChecklist(): Promise<void> {
  if (!(await ensurePlaygroundOpen())) return;
  useGettingStartedStore.setState({ visible: true, expanded: true });
  // The Start tab hides the card.
  if (isStartScreen(await getActiveMainTab())) await openFirstDocument(cachedProject() ?? '');
}

export async function sendFirstRequest(): Promise<void> {
  // Uses the variant that rejects, so a failure reaches the caller and the lines below don't run.
  await openFirstDocument(await openPlaygroundProject());
  showLeftPanel();
  await resumeTour();
}
