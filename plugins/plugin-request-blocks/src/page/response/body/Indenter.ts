/** Indents a text that comes in pieces, and changes nothing but the white space between its tokens. */
export interface Indenter {
  /** Throws `BrokenText` as soon as the text can't be what it claims to be. */
  push(piece: string): string;
  end(): string;
}

export class BrokenText extends Error {}

/** Deeper levels are indented no further: a text of opening brackets would grow with the square of its length. */
export const DEEPEST_INDENT = 40;
