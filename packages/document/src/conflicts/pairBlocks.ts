import { divideVersions } from './divideVersions';
import type { Piece, Section } from './documentPieces';
import { PieceReader } from './PieceReader';
import { pairWithAncestor } from './pairPieces';

/** A block of a version. What a merge takes for its earlier or later version has the same key. */
export interface PairedBlock {
  key: string;
  text: string;
}

const blocksOf = (sections: Section[]) =>
  sections.flat().filter(({ type, text }) => type !== 'prose' && text);

/** Tells which blocks of two versions of a document a merge takes for one; prose has none. */
export function pairBlocks(older: string, newer: string): [older: PairedBlock[], newer: PairedBlock[]] {
  const [before, after] = divideVersions([older, newer, older]).sections;
  const [olds, news] = [blocksOf(before), blocksOf(after)];
  // Prose alone has no pairs, and thousands of paragraphs would take a second.
  const hasPairs = olds.length > 0 && news.length > 0;
  const oldOf = hasPairs
    ? pairWithAncestor([before, after, before], new PieceReader()).pairs.oldOf
    : new Map<Piece, Piece>();
  const keys = new Map(olds.map((piece, place) => [piece, `${place}`]));
  for (const [place, piece] of news.entries())
    keys.set(piece, keys.get(oldOf.get(piece) as Piece) ?? `new ${place}`);
  const keyed = (pieces: Piece[]) =>
    pieces.map((piece) => ({ key: keys.get(piece) as string, text: piece.text }));
  return [keyed(olds), keyed(news)];
}
