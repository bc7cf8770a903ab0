import type { ReactNode } from 'react';

export interface Fragment {
  startOffset: number;
  /** Exclusive. */
  endOffset: number;
}

/** The text with its matched fragments marked; these come in order and don't overlap. */
export function highlightFragments(text: string, fragments: Fragment[] = []): ReactNode {
  const pieces: ReactNode[] = [];
  let end = 0;
  for (const fragment of fragments) {
    const from = Math.max(0, fragment.startOffset);
    const to = Math.min(text.length, fragment.endOffset);
    if (to <= from) continue;
    pieces.push(
      text.slice(end, from),
      <mark key={from} className="bg-transparent font-semibold text-accent">
        {text.slice(from, to)}
      </mark>,
    );
    end = to;
  }
  return pieces.length > 0 ? [...pieces, text.slice(end)] : text;
}
