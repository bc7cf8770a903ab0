const KEPT_BY_LINE = /(?:^|[\s:-])\|[\d+-]*\s*$/;

/**
 * Whether a document's text goes on from this line, counted from 0, to the next as if a blank stood between them. In code
 * it doesn't: there each line counts.
 */
export function isFolded(lines: readonly string[], at: number): boolean {
  let depth = Number.POSITIVE_INFINITY;
  for (let index = at; index >= 0; index--) {
    const line = lines[index] ?? '';
    const own = line.search(/\S/);
    if (own < 0 && depth > 0) continue;
    if (own < 0 || line.startsWith('---')) return true;
    if (line.startsWith('```')) return false;
    if (own >= depth) continue;
    depth = own;
    if (index < at && KEPT_BY_LINE.test(line)) return false;
  }
  return true;
}
