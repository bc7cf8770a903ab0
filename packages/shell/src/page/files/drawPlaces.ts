import type { ChooserStart, Place } from '../../wire';
import { element, icon } from '../surface/element';

const PLACE =
  'M1.5 4.2c0-.7.5-1.2 1.2-1.2h3l1.5 1.7h6.1c.7 0 1.2.5 1.2 1.2v6c0 .7-.5 1.2-1.2 1.2H2.7c-.7 0-1.2-.5-1.2-1.2z';
const RECENT = 'M8 1.8a6.2 6.2 0 1 0 0 12.4a6.2 6.2 0 1 0 0-12.4M8 4.6V8l2.3 1.5';

/** The folders that are one press away. */
export function drawPlaces(start: ChooserStart, onChoose: (path: string) => void) {
  const buttons = new Map<string, HTMLElement>();
  const draw = (path: string) => (place: Place) => {
    const button = element(
      'button',
      { type: 'button', title: place.path, onclick: () => onChoose(place.path) },
      icon(path),
      element('span', {}, place.name),
    );
    buttons.set(place.path, button);
    return button;
  };
  const root = element(
    'nav',
    { ariaLabel: 'Places' },
    element('h3', {}, 'Places'),
    ...start.places.map(draw(PLACE)),
    ...(start.recent.length > 0 ? [element('h3', {}, 'Recent')] : []),
    ...start.recent.map(draw(RECENT)),
  );
  return {
    root,
    mark(path: string): void {
      for (const [place, button] of buttons) button.ariaCurrent = String(place === path);
    },
  };
}
