/*
 * Draws the logo as inline SVG: the lines take the surrounding text colour, the block the theme's
 * accent.
 */
import type { ReactNode } from 'react';

/** A pelm block between two lines of text. */
export function Logo({ size = 16, label = 'Pelmor' }: { size?: number; label?: string }): ReactNode {
  // The drawing is 24 units wide whatever the size, so at 16 pixels a stroke of 1.75 units is
  // about 1.2 pixels thick.
  return (
    <svg width={size} height={size} viewBox="0 0 24 24" role="img" aria-label={label} fill="none">
      <path
        d="M4 5.25h16M4 18.75h9"
        stroke="currentColor"
        strokeWidth="1.75"
        strokeLinecap="round"
        opacity="0.55"
      />
      <path d="M4 9h11.5L20 12l-4.5 3H4z" fill="var(--accent)" />
    </svg>
  );
}
