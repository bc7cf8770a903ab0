import { characterEntitiesHtml4 } from 'character-entities-html4';

/**
 * What stands for one character in addresses and forms, in web pages, and in JSON, which has more backslashes at each
 * level. Of those before a letter, one remains. Python breaks a long text behind a blank, and puts quotes around each line.
 */
const escapes =
  /(?:\\|%5c)*(?:%(?!5c)([\da-f]{2})|&(#0*\d{1,6}|#x0*[\da-f]{1,5}|[a-z]+\d*);)|(?:(?:\\|%5c)+|%(?=u[\da-f]{4}))(u[\da-f]{4}|u\{[\da-f]{1,6}\}|x[\da-f]{2}|[0-3][0-7]{2}|\W?)| ["']\n[-+ ]?\s*["']/gi;
const names = new Map(Object.entries({ ...characterEntitiesHtml4, apos: "'" }));

const lineEnd = String.raw`(?:\\+r|\r)?(?:\\+n|\n)`;
/** Mail breaks its lines within words, as all do in long texts in base64. */
const brokenWord = String.raw`=${lineEnd}|(?=[\\\r\n])(?<=[\w+/-]{60})${lineEnd}(?=[\w+/-])`;
/** It writes `=C3=BC` for "ü". */
const mailEscapes = new RegExp(String.raw`=([\dA-F]{2})|${brokenWord}`, 'g');

/** Finds words that a search would miss: a letter or digit is written as a code, or a line ends within them. */
export const escapedWord = new RegExp(
  String.raw`(?:\\u(?:00|\{)|\\x|%(?:u00)?|&#[xX]0*)(?:3\d|[46][1-9a-fA-F]|[57][\daAfF])|&#0*(?:4[89]|[5-9]\d|1[012]\d);|\\(?:06|1[0-7])[0-7]|${brokenWord}`,
  'g',
);

/** The text without its escapes, and without those of mail, which may be none: `id=42` */
export function unescapeText(escaped: string): [plain: Unescaped, mail: Unescaped] {
  const once = replaceEscapes({ text: escaped, placeOf: (index) => index }, escapes, characterOf);
  // JSON and addresses escape the `&` of a web page's own: `\u0026#39;`
  const twice = replaceEscapes(once, escapes, characterOf);
  return [twice, replaceEscapes(twice, mailEscapes, ([, code]) => (code ? unitOf(`x${code}`) : ''))];
}

interface Unescaped {
  text: string;
  /** Finds a place of `text` in the escaped one. */
  placeOf(index: number): number;
}

function replaceEscapes(
  { text: escaped, placeOf }: Unescaped,
  pattern: RegExp,
  read: (match: RegExpExecArray) => string,
): Unescaped {
  // How far the two are apart, from the end of each escape.
  const ends: number[] = [];
  const shifts: number[] = [];
  let text = '';
  let end = 0;
  for (const match of escaped.matchAll(pattern)) {
    text += escaped.slice(end, match.index) + read(match);
    end = match.index + match[0].length;
    ends.push(text.length);
    shifts.push(end - text.length);
  }
  text += escaped.slice(end);
  return {
    text,
    placeOf(index) {
      let low = 0;
      for (let high = ends.length; low < high; ) {
        const middle = (low + high) >> 1;
        if ((ends[middle] ?? 0) > index) high = middle;
        else low = middle + 1;
      }
      return placeOf(index + (shifts[low - 1] ?? 0));
    },
  };
}

function characterOf([found, byte, name, sign]: RegExpExecArray): string {
  if (sign !== undefined) return unitOf(sign);
  if (!byte && !name) return ' ';
  const character = byte ? unitOf(`x${byte}`) : (namedCharacter(name) ?? found);
  return /^(?:\\|%5c)/i.test(found) && /^\w$/.test(character) ? `\\${character}` : character;
}

/** `amp`, `uuml`, `#39` or `#x27` */
const namedCharacter = (name = '') =>
  name.startsWith('#') ? String.fromCodePoint(Number(name.replace('#', '0'))) : names.get(name);

/** `"`, `u0022`, `u{22}`, `x22`, `042` or nothing */
function unitOf(sign: string): string {
  if (sign.length < 2) return sign || '\\';
  const code = Number(/^\d/.test(sign) ? `0o${sign}` : `0x${sign.replace(/[^\da-f]/gi, '')}`);
  return code > 0x10ffff ? sign : String.fromCodePoint(code);
}

/** As it is where a `%` encodes nothing. */
export function decodeAddress(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
