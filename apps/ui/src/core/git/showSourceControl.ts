import { focusOnceShown } from '../focus/focusOnceShown';
import { showLeftView } from '../panels/showLeftView';

/** Leads the keyboard to the commit message, or to the way to a repository. */
export const focusSourceControl = (): void =>
  focusOnceShown(() => document.querySelector<HTMLElement>('[data-source-control-start]'));

export async function showSourceControl(): Promise<void> {
  if (await showLeftView('gitSourceControl')) focusSourceControl();
}
