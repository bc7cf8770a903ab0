/*
 * Builds an untitled document tab with a title that is free in the main panel and hands it to
 * openDocumentTab. A caller may pass the id of an existing draft, which ties the new tab to that
 * text. Without a window or a layout, nothing happens.
 */
import { randomUUID } from 'node:crypto';
import type { PanelTab } from '@pelmor/contract';
import type { ShellWindow } from '@pelmor/shell';
import { currentLayout, findPanelTabs } from '../windows/layout';
import { windowManager } from '../windows/windowManager';
import { openDocumentTab } from './openDocumentTab';

/**
 * The plain title counts as number 0 and other names as NaN, which matches no number. With
 * `untitled.pelm`, `untitled-1.pelm` and `untitled-3.pelm` taken, the gap is filled by
 * `untitled-2.pelm`.
 */
function freeTitle(titles: string[]): string {
  const taken = new Set(
    titles.map((title) =>
      title === 'untitled.pelm' ? 0 : Number(/untitled-(\d+)\.pelm$/.exec(title)?.[1] ?? Number.NaN),
    ),
  );
  if (!taken.has(0)) return 'untitled.pelm';
  let number = 1;
  while (taken.has(number)) number += 1;
  return `untitled-${number}.pelm`;
}

/** Opens an empty document that no file holds yet, in the given window or the last focused one. */
export async function createNewDocumentTab(
  window?: ShellWindow | null,
  id: string = randomUUID(),
): Promise<void> {
  const target = window ?? windowManager.lastFocused();
  if (!target) return;
  const state = windowManager.getWindowState(windowManager.idOf(target));
  const layout = currentLayout(state);
  if (!layout) return;
  const tab: PanelTab = {
    id,
    type: 'document',
    title: freeTitle((findPanelTabs(layout, 'main') ?? []).map(({ title }) => title)),
    source: null,
    directory: state.activeDirectory,
  };
  await openDocumentTab(target, tab);
}
