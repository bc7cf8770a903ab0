/*
 * Builds a column of buttons for the given places, then for the recent ones if there are some. A
 * press hands the button's path to the caller, who reports the current folder back through `mark`.
 */
import type { ChooserStart, Place } from '../../wire';
import { element, icon } from '../surface/element';
import { icons } from './icons';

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
    ...start.places.map(draw(icons.folder)),
    ...(start.recent.length > 0 ? [element('h3', {}, 'Recent')] : []),
    ...start.recent.map(draw(icons.recent)),
  );
  return {
    root,
    mark(path: string): void {
      // Paths are compared as exact strings, so a folder that is not listed clears the mark from
      // all buttons.
      for (const [place, button] of buttons) button.ariaCurrent = String(place === path);
    },
  };
}
