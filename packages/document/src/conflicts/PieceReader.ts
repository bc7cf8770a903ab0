import type { BlockNode } from '@pelmor/contract';
import { readBlock } from '../blocks/readBlock';
import { comparableContent } from '../markdown/haveSameContent';
import { parseMarkdown } from '../parseMarkdown';
import { alike, partsOf } from './alike';
import { newSeparator, type Piece } from './documentPieces';
import { meaningOf } from './meaningOf';

interface Reading {
  meaning: string;
  parts: string[];
  method: string;
}

function read({ isBlock, lines, text }: Piece): Reading {
  try {
    const nodes = isBlock
      ? [readBlock(lines.slice(1, -1).join('\n'), false) as BlockNode]
      : (parseMarkdown(text).content ?? []);
    const comments = isBlock ? text.match(/^ *#.*/gm) : null;
    return {
      meaning: meaningOf([nodes.map(comparableContent), comments]),
      parts: nodes.flatMap(partsOf),
      method: meaningOf(nodes[0]?.content?.find(({ type }) => type === 'method')),
    };
  } catch {
    // A block that can't be read says what its text says.
    return { meaning: text, parts: lines, method: '' };
  }
}

/** The path of an address behind its server, "api" and a version, and the first word of that. */
const path = /^(?:\w+:\/\/[^/?#]*|\{\{[^}]*\}\})?(?:\/(?:api|v\d+)(?=\/))*(\/*([^/?#]*)[^?#]*)/i;

/** Parts that are compared before nothing counts as alike any more. */
const MOST_COMPARED = 1_000_000;

/** Tells what the pieces of some versions say, and how much of them is the same. Each text is read once. */
export class PieceReader {
  private readonly readings = new Map<string, Reading>();
  private compared = 0;

  private read(piece: Piece): Reading {
    const reading = this.readings.get(piece.text) ?? read(piece.text ? piece : { ...piece, ...newSeparator });
    this.readings.set(piece.text, reading);
    return reading;
  }

  readonly pathOf = ([piece]: readonly Piece[], isShort: boolean): string | undefined =>
    piece && path.exec(this.read(piece).parts[0] ?? '')?.[isShort ? 2 : 1];

  readonly methodOf = ([piece]: readonly Piece[]): string => (piece ? this.read(piece).method : '');

  /** Each word with the one before it. */
  readonly wordsOf = (piece: Piece): string[] =>
    this.read(piece).parts.flatMap((part) =>
      part.split(/[^\p{L}\p{N}]+/u).map((word, place, words) => `${words[place - 1] ?? ''} ${word}`),
    );

  readonly meaningOf = (piece: Piece): string => this.read(piece).meaning;

  readonly isSame = (one: Piece | undefined, other: Piece | undefined): boolean =>
    one === other ||
    Boolean(one && other && (one.text === other.text || this.meaningOf(one) === this.meaningOf(other)));

  readonly areSame = (one: readonly Piece[], others: readonly Piece[]): boolean =>
    one.length === others.length && one.every((piece, place) => this.isSame(piece, others[place]));

  /** The share of their text that two lists of pieces have in common, from 0 to 1. */
  readonly alike = (one: readonly Piece[], other: readonly Piece[]): number => {
    const isSameText = one.every(({ text }, place) => text === other[place]?.text);
    if (isSameText && one.length === other.length) return 1;
    if (this.compared > MOST_COMPARED) return 0;
    const partsOf = (pieces: readonly Piece[]) => pieces.flatMap((piece) => this.read(piece).parts);
    const [ones, others] = [partsOf(one), partsOf(other)];
    this.compared += ones.length + others.length;
    return alike(ones, others);
  };
}
