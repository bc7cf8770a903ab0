import type { ReactNode } from 'react';
import { highlightFragments } from '../../elements/highlightFragments';
import { patternOf } from '../entries/searchEntries';

/** One letter in a long body would make tens of thousands of elements. */
const MOST_MARKS = 1000;

export function HighlightMatch({ text, query }: { text: string; query: string }): ReactNode {
  if (!query) return text;
  const matches = [...text.matchAll(patternOf(query, 'g'))].slice(0, MOST_MARKS);
  return highlightFragments(
    text,
    matches.map(({ index, 0: match }) => ({ startOffset: index, endOffset: index + match.length })),
  );
}
