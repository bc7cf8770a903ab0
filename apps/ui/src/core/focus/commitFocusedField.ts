import { focusMainPanel } from './focusMainPanel';

/** Before a save or a close: a name that is being typed in its place is taken over when its field loses the focus. */
export function commitFocusedField(): void {
  const field = document.querySelector<HTMLElement>('[data-commits-on-blur]:focus');
  if (!field) return;
  field.blur();
  focusMainPanel();
}
