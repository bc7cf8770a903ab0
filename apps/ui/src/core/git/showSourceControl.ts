import { focusOnceShown } from '../focus/focusOnceShown';
import { type Place, rememberPlace } from '../focus/rememberPlace';
import { showLeftView } from '../panels/showLeftView';

/** Leads the keyboard to the commit message, or to the way to a repository. */
export const focusSourceControl = (place: Place): void =>
  focusOnceShown(place, () => document.querySelector<HTMLElement>('[data-source-control-start]'));

export async function showSourceControl(): Promise<void> {
  const place = rememberPlace();
  if (await showLeftView('gitSourceControl')) focusSourceControl(place);
}
