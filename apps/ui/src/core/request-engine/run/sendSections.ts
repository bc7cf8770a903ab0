import { shorten, UnresolvedVariablesError } from '@pelmor/engine';
import { toast } from 'sonner';
import { sectionsOf } from '../../editors/pelmor/sections/sections';
import { requestLogger } from '../../log/Logger';
import { requestOrchestrator } from '../requestOrchestrator';
import { useResponseStore } from '../stores/responseStore';
import { updateRun, WAITING_SHOWN_AFTER_MS } from '../stores/useRunStore';
import { NotARequestError, RequestProblem } from './errors';
import { executeSection } from './executeSection';
import { formatRequestError } from './formatRequestError';
import { openResponsePanel } from './openResponsePanel';
import type { RequestRun } from './RequestRun';
import { findSection, type RequestSection, readSections, type SectionTarget } from './readSections';

/** One request, all that one of the document's own sections holds, or the whole document. */
export type RunTarget = SectionTarget | { ownSection: number } | 'all';

/** Sends the sections of a run in turn, and puts whatever goes wrong where the user looks. */
export async function sendSections(run: RequestRun, target: RunTarget): Promise<void> {
  const sections = await sectionsFor(run, target);
  if (target === 'all' && sections.some(({ problem }) => problem)) {
    const description = sections.find(({ problem }) => problem)?.problem;
    toast.error('Could not load linked files. Fix any broken file links and try again.', { description });
    return;
  }

  run.isSingle = target !== 'all' && sections.length === 1;
  let hasBegun = false;
  const begin = () => {
    if (hasBegun) return;
    hasBegun = true;
    const store = useResponseStore.getState();
    openResponsePanel(run.tabId);
    store.setActiveResponseNodeForTab(run.tabId, 'response-body');
    store.setLoading(true, run.tabId);
  };
  for (const section of sections) {
    if (run.signal.aborted) return;
    await sendSection(run, section, begin);
  }
  if (!hasBegun && !run.signal.aborted && target !== 'all')
    toast.info('Nothing to run', { description: 'This section has no request blocks.', duration: 4000 });
}

async function sectionsFor(run: RequestRun, target: RunTarget): Promise<RequestSection[]> {
  if (target === 'all') {
    const all = await Promise.all(sectionsOf(run.doc).map(({ index }) => readSections(run, index)));
    return all.flat().filter(({ blocks, problem }) => blocks.length > 0 || problem);
  }
  if ('ownSection' in target) return readSections(run, target.ownSection);
  return findSection(run, target).then(
    (section) => [section],
    (failure) => (failure instanceof NotARequestError ? [] : Promise.reject(failure)),
  );
}

async function sendSection(run: RequestRun, section: RequestSection, begin: () => void): Promise<void> {
  const { tabId, filePath } = run;
  requestOrchestrator.currentRequestOptions = { sectionIndex: section.index, filePath };
  updateRun(run, { section });
  const timer = setTimeout(() => updateRun(run, { isSectionShown: true }), WAITING_SHOWN_AFTER_MS);
  run.onPluginWait = (awaitedPlugin) => {
    if (awaitedPlugin) openResponsePanel(tabId);
    updateRun(run, { awaitedPlugin });
  };
  try {
    const data = await executeSection(run, section, requestOrchestrator, begin);
    updateRun(run, { data, error: undefined });
    showScriptToast(data.error);
  } catch (failure) {
    if (failure instanceof NotARequestError) updateRun(run, { section: undefined, isSectionShown: false });
    if (failure instanceof NotARequestError || run.signal.aborted) return clearTimeout(timer);
    const error = failure instanceof Error ? failure : new Error(String(failure));
    const isOfDocument = error instanceof UnresolvedVariablesError || error instanceof RequestProblem;
    if (!isOfDocument) requestLogger.error(`Section ${section.index} failed:`, error);
    begin();
    const place = { sectionIndex: run.currentIndex(section.index), ...section.meta };
    useResponseStore
      .getState()
      .setError(tabId, isOfDocument ? error.message : formatRequestError(error), place);
    updateRun(run, { error });
    showScriptToast(error.message);
  }
  clearTimeout(timer);
  updateRun(run, { section: undefined, isSectionShown: false });
}

function showScriptToast(error = ''): void {
  const description = shorten(error);
  if (description.includes('Request cancelled by pre-request script'))
    toast.error('Pre-request script cancelled request', { description, duration: 5000, closeButton: true });
  else if (/Pre-request script error:|Script validation failed|Pre-request script blocked/.test(description))
    toast.error('Pre-request script error', { description, duration: 6000, closeButton: true });
}
