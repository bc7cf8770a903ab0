import { type Ref, useImperativeHandle, useState } from 'react';
import { flushSync } from 'react-dom';
import { isSuggestionAcceptKey } from './openSuggestions';
import type { SuggestionKeys } from './SuggestionPopup';

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

const scrollIntoView = (row: HTMLElement | null) => {
  row?.scrollIntoView({ block: 'nearest' });
};

/**
 * The keys and the highlight of a list, which is on the row `first` again for each new query. `choose` answers false
 * for a row that can't be chosen. Before an arrow key has chosen a row, Tab takes `tabRow`, if given; -1 leaves the key to
 * others. Gives the properties of the row with a number.
 */
export function useSuggestionRows(
  ref: Ref<SuggestionKeys>,
  query: string,
  count: number,
  choose: (index: number) => boolean,
  first = 0,
  tabRow?: number,
) {
  const [highlight, setHighlight] = useState({ query, index: first, isMoved: false });
  if (highlight.query !== query) setHighlight({ query, index: first, isMoved: false });
  const active = highlight.index < count ? highlight.index : 0;

  useImperativeHandle(ref, () => ({
    onKeyDown(event) {
      if (count === 0) return false;
      if (event.key === 'Tab' && !highlight.isMoved && tabRow !== undefined)
        return tabRow >= 0 && choose(tabRow);
      if (isSuggestionAcceptKey(event)) return choose(active);
      const step = STEPS[event.key];
      if (step)
        flushSync(() => setHighlight({ query, index: (active + step + count) % count, isMoved: true }));
      return step !== undefined;
    },
  }));

  const rowProperties = (index: number) => ({
    role: 'option',
    'aria-selected': index === active,
    'data-highlighted': index === active ? '' : undefined,
    ref: index === active ? scrollIntoView : undefined,
    onClick: () => choose(index),
  });
  return Object.assign(rowProperties, {
    active,
    highlight: (index: number) => setHighlight({ query, index, isMoved: true }),
  });
}
