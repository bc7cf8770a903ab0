import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { WindowAppState } from '@pelmor/contract';
import { appLogger, messageOf } from '../log/appLogger';
import { reasonOf } from '../log/reasonOf';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { shell } from '../shell';
import { readJsonOrSetAside, writeJson } from '../storage/jsonFile';
import { repairSidebars, toAppState } from './defaultState';
import { windowFiles } from './windowFiles';

const onboardingFile = () => join(shell.app.paths.userData, 'onboarding.json');

/** Whether the first-run tour was ever started here; an installation with saved windows has had it. */
export async function getOnboardingFlag(): Promise<boolean> {
  const stored = (await readJsonOrSetAside(onboardingFile())) as { onboarding?: unknown } | undefined;
  if (stored) return stored.onboarding === true;
  const states = await readdir(join(shell.app.paths.userData, 'window-states')).catch(() => []);
  const hasHadWindows = states.some((name) => name.startsWith('pelmor-state-') && name.endsWith('.json'));
  await setOnboardingFlag(hasHadWindows).catch((failure) =>
    appLogger.warn('state', 'The start of the tour could not be noted', messageOf(failure)),
  );
  return hasHadWindows;
}

export const setOnboardingFlag = (onboarding: boolean): Promise<void> =>
  writeJson(onboardingFile(), { onboarding });

/** A window's saved state, mended where it is damaged, or a fresh one. */
export async function initializeState(windowId: string): Promise<WindowAppState> {
  const start = Date.now();
  appLogger.info('system', 'STARTUP [1/5] initializeState begin', { windowId });
  // Before this window's own file exists, which would count as an earlier installation.
  const onboarding = await getOnboardingFlag();
  const stored = await readJsonOrSetAside(windowFiles.state(windowId));
  const before = JSON.stringify(stored);
  const state = toAppState(stored);
  Object.assign(state, { id: windowId, onboarding });
  repairSidebars(state);
  appLogger.perf('system', 'STARTUP [1/5] loadState complete', Date.now() - start, {
    activeDirectory: state.activeDirectory,
    dirCount: Object.keys(state.directories).length,
  });
  // An untouched file keeps its time, by which the last used window is found.
  if (JSON.stringify(state) !== before) await saveAppState(state, windowId);
  appLogger.perf('system', 'STARTUP [5/5] initializeState complete', Date.now() - start, {
    activeDirectory: state.activeDirectory,
  });
  return state;
}

const failedSaves = new Set<string>();

/** Whether a window's file lacks its latest changes. */
export const hasSaveFailed = (windowId: string): boolean => failedSaves.has(windowId);

/**
 * What a window shows holds without its file too, so nothing that changes it fails with the file. The user hears of a
 * full disk once, not at every click.
 */
export async function saveAppState(state: WindowAppState, windowId: string): Promise<void> {
  try {
    await writeJson(windowFiles.state(windowId), state, 2);
    failedSaves.delete(windowId);
  } catch (failure) {
    appLogger.error('state', 'The state of a window could not be saved', { windowId }, failure);
    if (failedSaves.has(windowId)) return;
    failedSaves.add(windowId);
    windowEventBroadcaster.warn({
      title: 'Open tabs may not come back after a restart',
      description: `They could not be noted in ${shell.app.paths.userData}. ${reasonOf(failure)}`,
      duration: 15_000,
    });
  }
}
