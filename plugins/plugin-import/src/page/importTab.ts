/*
 * Runs an import in stages: the source is read into a plan, the plan is written, and a failure
 * ends in a toast. While a stage runs, its progress text and cancel function stand in a shared
 * store under the tab's id, where the button finds them. A plan for an environment takes two
 * stages with a question for the parent between them, and each stage has an abort signal of its
 * own.
 */
import { messageOf } from '@pelmor/sdk';
import type { PluginContext } from '@pelmor/sdk/ui';
import { create } from 'zustand';
import type { ImportRun } from './runImport';

export type SourceTab = Parameters<PluginContext['tab']['getText']>[0];

/** By tab id: an import goes on while another tab shows. */
export const useImports = create<Record<string, { progress: string; cancel(): void } | undefined>>(
  () => ({}),
);

const PROGRESS_MS = 100;

async function withProgress(
  context: PluginContext,
  tab: SourceTab,
  work: (run: ImportRun) => Promise<void>,
): Promise<void> {
  const controller = new AbortController();
  const { signal } = controller;
  // One interval in the past, so that the first text shows even if the page's clock is still near
  // 0.
  let shownAt = -PROGRESS_MS;
  const showProgress = (progress: string) => {
    if (performance.now() - shownAt < PROGRESS_MS) return;
    shownAt = performance.now();
    useImports.setState({ [tab.tabId]: { progress, cancel: () => controller.abort() } });
  };
  showProgress('Reading…');
  try {
    await work({ context, signal, showProgress });
  } catch (failure) {
    const reason = messageOf(failure);
    if (signal.aborted) context.ui.showToast('The import was cancelled. Nothing was written.', 'info');
    else context.ui.showToast(`${tab.title} was not imported. ${reason}`, 'error');
  } finally {
    useImports.setState({ [tab.tabId]: undefined });
  }
}

export async function importTab(context: PluginContext, tab: SourceTab): Promise<void> {
  let askForParent: (() => Promise<void>) | undefined;
  await withProgress(context, tab, async (run) => {
    const { readSource, writePlan, chooseParent } = await import('./runImport');
    const { project, plan } = await readSource(run, tab);
    if (!plan.isEnvironment) return writePlan(run, project, plan);
    const write = (parent?: string) =>
      withProgress(context, tab, (later) => writePlan(later, project, plan, parent));
    askForParent = () => chooseParent(context, plan, write);
  });
  // Asked after the first stage has cleared its entry, so no import counts as running while the
  // choice is open. After a failed read it is undefined and nothing is asked.
  await askForParent?.();
}
