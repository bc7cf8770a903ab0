import { styleText } from 'node:util';

type Style = (text: string) => string;

export interface Paint {
  red: Style;
  green: Style;
  cyan: Style;
  strong: Style;
  dim: Style;
  /** A count of zero is no verdict. */
  count(number: number, colour: 'red' | 'green', word: string): string;
}

export function createPaint(coloured: boolean): Paint {
  const style =
    (format: Parameters<typeof styleText>[0]): Style =>
    (text) =>
      coloured ? styleText(format, text) : text;
  const paint = {
    red: style('red'),
    green: style('green'),
    cyan: style('cyan'),
    strong: style('bold'),
    dim: style('dim'),
  };
  return {
    ...paint,
    count: (number, colour, word) => (number === 0 ? paint.dim : paint[colour])(`${number} ${word}`),
  };
}

export function showsColour(stream: NodeJS.WriteStream): boolean {
  const forced = process.env.FORCE_COLOR;
  return stream.isTTY ? stream.hasColors() : forced !== undefined && forced !== '0' && forced !== 'false';
}
