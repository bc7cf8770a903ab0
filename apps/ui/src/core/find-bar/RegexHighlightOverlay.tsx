/*
 * Draws an expression as coloured spans under the field. The text is split once per value, each
 * token is paired with its start offset and the colour of its kind, and React draws one span per
 * token. The caller's className must give it the field's font and padding, or the two texts drift
 * apart.
 */
import { type ReactNode, useMemo } from 'react';
import { classes } from '../elements/classes';
import { type RegexTokenKind, tokenizeRegex } from './regexTokens';

export const regexTokenColors: Record<RegexTokenKind, string | undefined> = {
  escape: 'var(--syntax-keyword)',
  bracket: 'var(--syntax-regexp)',
  group: 'var(--syntax-func)',
  quantifier: 'var(--syntax-keyword)',
  anchor: 'var(--syntax-entity)',
  alternation: 'var(--syntax-keyword)',
  dot: 'var(--syntax-entity)',
  literal: undefined,
};

/** The coloured text of an expression, under a field that shows only its caret. */
export function RegexHighlightOverlay({
  value,
  className,
}: {
  value: string;
  className?: string;
}): ReactNode {
  const tokens = useMemo(() => {
    // The running offset serves as the React key, since two tokens can share a text. "a+a+" gives
    // starts 0, 1, 2 and 3, while its texts repeat.
    let start = 0;
    return tokenizeRegex(value).map(({ kind, text }) => {
      const placed = { start, text, color: regexTokenColors[kind] };
      start += text.length;
      return placed;
    });
  }, [value]);
  return (
    <div
      aria-hidden
      className={classes(
        'pointer-events-none absolute inset-0 overflow-hidden break-words whitespace-pre-wrap select-none',
        className,
      )}
    >
      {tokens.map(({ start, text, color }) => (
        <span key={start} style={{ color }}>
          {text}
        </span>
      ))}
    </div>
  );
}
