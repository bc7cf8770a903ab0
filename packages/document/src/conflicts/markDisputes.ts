import { divideDocument, type Piece } from './documentPieces';
import { parseConflictMarkers } from './parseConflictMarkers';

const piecesOf = (lines: string[]): Piece[] => divideDocument(lines.join('\n'), true).sections.flat();

/**
 * Makes one ancestor of the merge of several. Of what they disagree about, all versions stay, with a mark: so each side has
 * changed it, whatever it has made of it, and nothing that one of them has deleted goes unasked.
 */
export function markDisputes(merged: string): string {
  const lines = parseConflictMarkers(merged.replaceAll('\r\n', '\n')).flatMap((segment) => {
    if (segment.kind === 'text') return segment.lines;
    const current = piecesOf(segment.hunk.current);
    const known = new Set(current.map(({ text }) => text));
    const others = piecesOf(segment.hunk.incoming).filter(({ text }) => !known.has(text));
    return [...current, ...others].flatMap(({ text, lines, isBlock }) =>
      text ? ['', ...lines.toSpliced(2, 0, isBlock ? '# disputed' : 'disputed')] : [],
    );
  });
  return lines.join(merged.includes('\r\n') ? '\r\n' : '\n');
}
