import { isMac } from '../../../helpers/isMac';
import { installVariableHoverCard } from './VariableHoverCard';
import './variables.css';

const ENVIRONMENT_MARK = '[data-variable-type="env"]';

const hasMod = (event: MouseEvent | KeyboardEvent) => (isMac ? event.metaKey : event.ctrlKey);

const markAt = ({ target }: Event) =>
  target instanceof Element ? target.closest<HTMLElement>(ENVIRONMENT_MARK) : null;

function showModCursor(event: MouseEvent | KeyboardEvent): void {
  document.body.toggleAttribute('data-mod-held', hasMod(event));
}

function openOnModClick(event: MouseEvent): void {
  const mark = event.button === 0 && hasMod(event) ? markAt(event) : null;
  if (!mark) return;
  // The editors would select the block, or add a cursor.
  event.preventDefault();
  event.stopPropagation();
  if (event.type !== 'click') return;
  const hasValue = mark.dataset.varValue !== undefined;
  const detail = { variableName: mark.dataset.variable, variableType: 'env', hasValue };
  mark.dispatchEvent(new CustomEvent('variable-click', { bubbles: true, detail }));
}

/** What the pointer does on the variables of all editors. Whoever draws marks calls it; again, it does nothing. */
export function installVariablePointer(): void {
  installVariableHoverCard();
  for (const type of ['mousedown', 'click'] as const) window.addEventListener(type, openOnModClick, true);
  for (const type of ['mousemove', 'keydown', 'keyup'] as const) {
    window.addEventListener(type, showModCursor, true);
  }
}
