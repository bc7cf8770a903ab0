import { divideVersions } from './divideVersions';
import type { Piece, Section } from './documentPieces';
import { Pairs } from './Pairs';
import { PieceReader } from './PieceReader';
import { pairWithAncestor, sureWays } from './pairPieces';

/** A block of a version. What a merge takes for its earlier or later version has the same key. */
export interface PairedBlock {
  key: string;
  text: string;
}

const blocksOf = (sections: Section[]) => sections.flat().filter(({ type }) => type !== 'prose');

/**
 * Tells which blocks of two versions of a document a merge takes for one; prose has none. Of two sides of a merge, each may have
 * put its own block at one place.
 */
export function pairBlocks(
  older: string,
  newer: string,
  areSides = false,
): [older: PairedBlock[], newer: PairedBlock[]] {
  const [before, after] = divideVersions([older, newer, older]).sections;
  const [olds, news] = [blocksOf(before), blocksOf(after)];
  const keys = new Map(olds.map((piece, place) => [piece, `${place}`]));
  // Prose alone, with the empty separator above it, has no pairs, and thousands of paragraphs would take a second.
  const hasPairs = Math.min(olds.length, news.length) > 1;
  const { oldOf, how } = hasPairs
    ? pairWithAncestor([before, after, before], new PieceReader())
    : new Pairs<Piece>();
  for (const [place, piece] of news.entries()) {
    const isPaired = !areSides || sureWays.has(how.get(piece));
    const key = keys.get(oldOf.get(piece) as Piece);
    keys.set(piece, isPaired && key ? key : `new ${place}`);
  }
  const keyed = (pieces: Piece[]) =>
    pieces.map((piece) => ({ key: keys.get(piece) as string, text: piece.text }));
  return [keyed(olds), keyed(news)];
}
