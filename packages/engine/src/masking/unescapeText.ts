import { characterEntitiesHtml4 } from 'character-entities-html4';

/**
 * What stands for one character in addresses and forms, in web pages, and in JSON, which has more backslashes at each
 * level. Of those before a letter, one remains. Python breaks a long text behind a blank, and puts quotes around each line.
 */
const escapes =
  /(?:\\|%5c)*(?:(%[c-f][\da-f](?:%[89ab][\da-f])+|%(?!5c)[\da-f]{2})|&(#0*\d{1,6}|#x0*[\da-f]{1,5}|[a-z]+\d*);)|(?:\\|%5c)+(u[\da-f]{4}|x[\da-f]{2}|[0-3][0-7]{2}|\W?)| ["']\n[-+ ]?\s*["']/gi;
const names = new Map(Object.entries({ ...characterEntitiesHtml4, apos: "'" }));

/** The text without its escapes, and `placeOf`, which finds a place of it in the escaped one. */
export function unescapeText(escaped: string) {
  const once = unescapeOnce(escaped);
  // JSON and addresses escape the `&` of a web page's own: `\u0026#39;`
  const twice = unescapeOnce(once.text);
  return { text: twice.text, placeOf: (index: number) => once.placeOf(twice.placeOf(index)) };
}

function unescapeOnce(escaped: string) {
  // How far the two are apart, from the end of each escape.
  const ends: number[] = [];
  const shifts: number[] = [];
  let shift = 0;
  const text = escaped.replace(escapes, (found, bytes?: string, name?: string, sign?: string, index = 0) => {
    let character = ' ';
    // Older servers write `%FC` for `%C3%BC`.
    if (bytes) character = unescape(decodeAddress(bytes));
    else if (name) character = namedCharacter(name) ?? found;
    else if (sign !== undefined) character = unitOf(sign);
    shift += found.length - character.length;
    ends.push(index + found.length - shift);
    shifts.push(shift);
    return character;
  });
  const placeOf = (index: number) => {
    let low = 0;
    for (let high = ends.length; low < high; ) {
      const middle = (low + high) >> 1;
      if ((ends[middle] ?? 0) > index) high = middle;
      else low = middle + 1;
    }
    return index + (shifts[low - 1] ?? 0);
  };
  return { text, placeOf };
}

/** `amp`, `uuml`, `#39` or `#x27` */
const namedCharacter = (name: string) =>
  name.startsWith('#') ? String.fromCodePoint(Number(name.replace('#', '0'))) : names.get(name);

/** `"`, `u0022`, `x22`, `042` or nothing */
function unitOf(sign: string): string {
  if (sign.length < 2) return sign || '\\';
  return String.fromCharCode(Number(/^\d/.test(sign) ? `0o${sign}` : `0x${sign.slice(1)}`));
}

/** As it is where a `%` encodes nothing. */
export function decodeAddress(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
