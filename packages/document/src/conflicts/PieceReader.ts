import type { BlockNode } from '@pelmor/contract';
import { readBlock } from '../blocks/readBlock';
import { comparableContent } from '../markdown/haveSameContent';
import { parseMarkdown } from '../parseMarkdown';
import type { Piece } from './documentPieces';
import { meaningOf, savedNames } from './meaningOf';

interface Reading {
  meaning: string;
  /** What two versions can have in common: the words of prose, the whole values of other blocks. */
  parts: string[];
}

function valuesOf({ type, text, attrs, content }: BlockNode): unknown[] {
  // Half of all requests have the same.
  if (type === 'method') return [];
  const own = Object.entries(attrs ?? {}).filter(([name]) => !savedNames.includes(name));
  return [...own.map(([, value]) => value), text, ...(content ?? []).flatMap(valuesOf)];
}

function read({ isBlock, lines, text, type }: Piece): Reading {
  try {
    const nodes = isBlock
      ? [readBlock(lines.slice(1, -1).join('\n'), false) as BlockNode]
      : (parseMarkdown(text).content ?? []);
    const comments = isBlock ? text.match(/^ *#.*/gm) : null;
    const values = nodes.flatMap(valuesOf).filter((value) => typeof value === 'string');
    return {
      meaning: meaningOf([nodes.map(comparableContent), comments]),
      parts: values.flatMap((value) => value.split(type === 'prose' ? /\s+/ : /,?\n\s*|(?<="): /)),
    };
  } catch {
    // A block that can't be read says what its text says.
    return { meaning: text, parts: lines };
  }
}

const lengthOf = (parts: readonly string[]): number => parts.reduce((sum, { length }) => sum + length, 0);

/** Parts that are compared before nothing counts as alike any more. */
const MOST_COMPARED = 1_000_000;

/** Tells what the pieces of some versions say, and how much of them is the same. Each text is read once. */
export class PieceReader {
  private readonly readings = new Map<string, Reading>();
  private compared = 0;

  get isTired(): boolean {
    return this.compared > MOST_COMPARED;
  }

  private read(piece: Piece): Reading {
    const reading = this.readings.get(piece.text) ?? read(piece);
    this.readings.set(piece.text, reading);
    return reading;
  }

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
    if (this.isTired) return 0;
    const [ones, others] = [one, other].map((pieces) =>
      pieces.flatMap((piece) => this.read(piece).parts),
    ) as [string[], string[]];
    this.compared += ones.length + others.length;
    const left = new Map<string, number>();
    for (const part of others) left.set(part, (left.get(part) ?? 0) + 1);
    const common = ones.filter((part) => {
      const count = left.get(part) ?? 0;
      left.set(part, count - 1);
      return count > 0;
    });
    const length = lengthOf(ones) + lengthOf(others);
    return length === 0 ? 1 : (2 * lengthOf(common)) / length;
  };
}
